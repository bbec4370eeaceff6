/** A simplified drawing of a screen. */
interface DrawnScreen {
  /**
   * Only drawn, so the test doesn't compare it with the title of the real screen.
   */
  title: string
  /** The screen's main figure. */
  figure?: [name: string, value: string]
  /**
   * The value may be missing: in the drawing of the pay types, only the chosen one has a tick, and
   * the others are bare names.
   */
  rows?: [name: string, value?: string][]
  /** Heights of a drawn bar chart, in percent. */
  bars?: number[]
  /**
   * Each must be the exact text of a button in the application, including spaces between
   * characters. `helpTexts.spec.ts` looks them up in the code of the screens.
   */
  buttons?: string[]
}

export interface GuideStep {
  name: string
  tag: string
  /**
   * Set for the one step that users repeat every day.
   */
  isTagHighlighted?: boolean
  screen: DrawnScreen
  /** Explanation in everyday words. */
  plainly: string
}

/**
 * The steps are in the order in which a new user needs them, and their example runs on: the
 * product costs 1.35 yuan a piece, 100 pieces make 135 yuan, and the next step's drawing shows
 * 135.00 as today's wage. Change these figures together.
 */
export const GUIDE_STEPS: GuideStep[] = [
  {
    name: '注册登录',
    tag: '第一次用',
    screen: {
      title: '登录',
      rows: [
        ['手机号', '138 0000 0000'],
        ['密码', '••••••'],
      ],
      buttons: ['登 录', '立即注册'],
    },
    plainly:
      '跟登录聊天软件一样，填手机号和密码就进来了。头一回用，先点“立即注册”，填手机号、验证码、名字和密码，一分钟搞定。',
  },
  {
    name: '设置工资模式',
    tag: '关键一步',
    screen: {
      title: '薪资方式',
      rows: [['计件', '✓'], ['日薪'], ['月薪'], ['小时工']],
      buttons: ['保存'],
    },
    plainly:
      '老板怎么给您算钱，您就选哪个。按个数给钱选“计件”，按天给选“日薪”，每月固定选“月薪”。到“我的 → 账号信息 → 薪资方式”里选好，点“保存”。',
  },
  {
    name: '添加产品',
    tag: '计件模式必看',
    screen: {
      title: '产品管理',
      rows: [
        ['法兰盘钻孔', '¥1.35/件'],
        ['轴套精车', '¥2.60/件'],
      ],
      buttons: ['新增'],
    },
    plainly:
      '把您做的活加进来，写上一件多少钱。比如一件 1.35 元，明天做了 100 件，填个 100，工资 135 元自己就算好了。',
  },
  {
    name: '开始记工',
    tag: '每天必做',
    isTagHighlighted: true,
    screen: {
      title: '记工',
      figure: ['今日工资', '¥135.00元'],
      rows: [['记工流水', '›']],
      buttons: ['记 工'],
    },
    plainly:
      '每天下班前点一下“记 工”，选产品、填数量，完事。加班有加班费的，也记一笔，会加进工资；想看以前记的，点“记工流水”。',
  },
  {
    name: '查看工资',
    tag: '随时可看',
    screen: {
      title: '月报表',
      figure: ['总收入', '¥5,860.00元'],
      bars: [62, 70, 58, 82, 76, 94],
      buttons: ['导出Excel'],
    },
    plainly:
      '三个地方能看：“记工”页看今天和本月，“账本”看总账，“账本 → 月报表”看每天的明细。要跟老板对账，点“导出Excel”，把表格发给他。',
  },
  {
    name: '其他实用功能',
    tag: '按需使用',
    screen: {
      title: '更多',
      rows: [
        ['备忘录', '提醒'],
        ['借钱', '借支'],
        ['兼职收入', '外快'],
        ['记账', '花销'],
      ],
    },
    plainly:
      '怕忘事，写进“备忘录”，到点提醒您；找人借了钱，记在“账本 → 借钱”里；干了点零活、花了钱，都在“记账”里记一笔，月底剩多少一看就知道。',
  },
]

/**
 * Names in curly quotation marks are checked against the screens here too, since the test reads
 * the source of the whole file and not just the steps.
 */
export const GUIDE_QUESTIONS = [
  {
    question: '忘记密码怎么办？',
    answer: '在登录页用短信验证码登录，再到“我的 → 账号与安全”设置新密码。',
  },
  {
    question: '记的数据会丢吗？',
    answer: '不会。手机上存一份，服务器上也存一份。换了手机，登录同一个账号，记录都会回来。',
  },
  {
    question: '怎么换记工方式？',
    answer: '到“我的 → 账号信息 → 薪资方式”重新选一个。以前记的不会变。',
  },
  {
    question: '怎么把工资表导出来？',
    answer: '打开“账本 → 月报表”，点“导出Excel”，得到一张表格，可以直接发给老板。',
  },
  {
    question: '没网能记吗？',
    answer: '能。先存在手机里，有网了自动上传，而且只记一笔。',
  },
]
