const HOME = [
  '我用Kelvra记工、算工资，完成数量和收入在手机里都能查看。你也可以试试。',
  '记工不用本子了，手机记一下，工资和记录随时能查，推荐你用Kelvra。',
  '每天记一下，月底看得清。Kelvra能查每天工资和整个月的收入，你也来试试。',
  '以前担心漏记、算错，现在打开Kelvra就能看清工作量和工资，分享给你。',
]

const SCENE_SHARE_TEXTS: Readonly<Record<string, readonly string[]>> = {
  record: [
    '今天的工作已经用Kelvra记好了，数量、单价、工资都清清楚楚，分享给你看看。',
    '刚报完工，Kelvra自动把工资核算好了，记工记账确实方便。',
    '今天做了多少、收入多少，Kelvra已经帮我整理好了，给你看看这个方法。',
    '报完工就能查清这一天的工资，不用回头翻本子，记工确实省事。',
  ],
  monthly_report: [
    '这是我用Kelvra整理的月报表，完成数量和收入一目了然，推荐你也试试。',
    '月底不用翻本子对账，Kelvra把每月记录和工资都整理好了。',
    '一个月的工资流水、每天收入和总账都能直接查，月底对账轻松多了。',
    '以前月底算工资要翻半天记录，现在打开Kelvra，整个月的账一眼就明白。',
  ],
}

/**
 * The text with which the user recommends the application. It changes daily, so that friends don't read the
 * same one twice. Unknown scenes use the texts of the home page.
 */
export function sceneText(scene: string, dayOfMonth = new Date().getDate()): string {
  const texts = SCENE_SHARE_TEXTS[scene] ?? HOME
  return texts[dayOfMonth % texts.length]!
}
