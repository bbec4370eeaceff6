const HINTS: Record<string, string> = {
  '/factory/ticket-print': '工票打印在小程序内仅适合预览；实际打印请使用 APP 或电脑。',
  '/factory/master-data-import': '批量导入请使用 APP 或电脑，避免大文件与字段映射失败。',
  '/factory/equipment': '设备配置含附件和长表单，建议使用电脑网页；日常查看可继续在小程序内完成。',
  '/factory/contracts': '合同附件和大文件交付建议使用 APP 或电脑。',
}

/**
 * A hint inside WeChat's mini-program: which tasks are better done in the app or on a computer. Pages without
 * their own hint get a general one.
 */
export const miniProgramHint = (path: string) =>
  HINTS[path] ?? '小程序内可完成日常操作；批量导入/导出、打印和复杂文件请使用 APP 或电脑。'
