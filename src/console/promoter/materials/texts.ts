/** One argument, or one kind of customer, in the promoters' material. */
interface Point {
  icon: string
  title: string
  text: string
}

export const BANNER = '工人手机上报产量，系统自动算好工资，老板打开手机全看见。'

export const HIGHLIGHTS: Point[] = [
  { icon: '📱', title: '工人自己报产量', text: '做完就在手机上报，当天的数当天对，不用月底翻本子。' },
  { icon: '🧾', title: '工资单自动生成', text: '按工价和产量算好每个人的工资，确认后直接发工资单。' },
  { icon: '📊', title: '老板看板', text: '今天做了多少、卖了多少、欠了多少，一页看完。' },
  { icon: '📒', title: '离职也有记录', text: '工人离开工厂后，自己做过的活和工资仍然查得到。' },
  { icon: '🏬', title: '多仓多点分开管', text: '几个仓库、几处工地各记各的账，互不混淆。' },
  { icon: '✍️', title: '合同电子存档', text: '劳动合同在线签、在线存，要用时随时找得到。' },
]

/** How a new customer starts. */
export const STEPS = [
  { title: '下载应用', lines: ['打开手机自带的应用商店', '搜索“Kelvra”，点“安装”'] },
  { title: '注册账号', lines: ['填写手机号，收取短信验证码', '设置一个自己记得住的密码'] },
  {
    title: '填写推广码',
    lines: ['注册页点开“有邀请码或需要设置薪资？”', '在“好友邀请码”里填推广员的六位数字'],
  },
  { title: '开始使用', lines: ['老板创建工厂，添加工人', '工人上报产量', '老板打开工作台看数据'] },
]
/** Asks promoters to have new customers enter the promoter's code when they register. */
export const CODE_NOTE = '请新客户在注册时，把推广员的六位数字推广码填进“好友邀请码”。'

/** Customers to whom promoters should recommend Kelvra. */
export const SUITABLE: Point[] = [
  { icon: '🏭', title: '小型加工制造', text: '十几到上百名工人，按件或按天算工资。' },
  { icon: '🧱', title: '建材石材', text: '切割、打磨、搬运按量计价，规格多、账难记。' },
  { icon: '🚚', title: '物流快递站点', text: '按件派送和装卸，每天的数要当天对清。' },
  { icon: '🔨', title: '包工装修队', text: '几处工地同时开工，人工和借支要分开记。' },
  { icon: '⚙️', title: '机加工与模具', text: '工序多、工价不同，谁做了哪一道要说得清。' },
  { icon: '🌾', title: '农产品加工', text: '按斤计价，旺季临时工多，工资结得急。' },
]

/** Customers to whom promoters shouldn't recommend it. */
export const UNSUITABLE = ['没有工人的小商店', '餐馆饭店', '单独干活的个人', '已经在用整套生产计划软件的大厂']

/** Asks promoters to recommend Kelvra only to customers who need it. */
export const ADVICE = '只推荐给真正用得上的老板。用不上的客户留不住，也会影响您的口碑。'

/** Messages to factory owners that promoters can copy. */
export const PITCHES = [
  {
    tag: '算工资',
    title: '月底算工资头疼的老板',
    content:
      '老板，您厂里月底算工资要几天？我在用的 Kelvra，工人每天自己在手机上报产量，工资系统自动算好，您核对一下就能发。先拿一个班组试几天，合适再用。',
  },
  {
    tag: '对产量',
    title: '常为产量和工人扯皮的老板',
    content:
      '老板，做了多少件，工人说一个数、本子上又是一个数，最伤和气。Kelvra 里每一笔谁报的、什么时候报的都有记录，两边看到的是同一个数，当天就对清楚。',
  },
  {
    tag: '看全局',
    title: '经常不在厂里的老板',
    content:
      '老板，您在外面跑业务，厂里今天出了多少货、库存还剩多少、谁欠了货款，打开 Kelvra 就能看到，不用挨个打电话问。我可以帮您装好，先看看再说。',
  },
]

/** Asks promoters to put the pitches into their own words. */
export const TIP = '话术只是参考，用自己平时说话的口气讲，老板更愿意听。'
