/** A short article for visitors who come from other sites. */
export interface LandingArticle {
  title: string
  date: string
  readTime: string
  summary: string
  paragraphs: [string, string, string]
  ctaTitle: string
  ctaDescription: string
}

/** The articles by the last part of their URL. */
export const LANDING_ARTICLES = new Map<string, LandingArticle>([
  [
    'personal-bookkeeping',
    {
      title: '自己干了多少活，自己先记清楚',
      date: '2026-11-02',
      readTime: '阅读约 2 分钟',
      summary: '按件、按天、按小时还是按月，每天花半分钟记一笔，月底对工资心里有数。',
      paragraphs: [
        '很多工友到月底才发现，脑子里的数和老板本子上的数对不上。不是谁有意算错，而是一个月里换了几个活、加了几次班、请了半天假，谁都记不全。最稳妥的办法，是当天的活当天记。',
        '计件的，收工时记下产品和数量；做日工的，记下在哪个工地、多少钱一天；按小时的，记几个小时；拿月薪的，只标出勤和请假。金额自动算好，哪天没收到钱、哪个工地还欠着，都分开列着。',
        '到了月底，把这个月的合计和每天的明细翻出来，一笔一笔对。有出入的地方当场就能说清楚：哪一天、做了什么、多少件、什么单价。记录在自己手里，说话就有底气。',
      ],
      ctaTitle: '从今天这一笔开始记',
      ctaDescription: '注册后直接记工，不用学，也不收费。',
    },
  ],
  [
    'factory-reporting',
    {
      title: '小厂报工，怎样才不会月底对不上账',
      date: '2026-11-16',
      readTime: '阅读约 3 分钟',
      summary: '谁做的、做了多少、什么单价、有没有确认，四件事当天落到记录里，算工资就不再靠回忆。',
      paragraphs: [
        '计件工厂最费神的不是生产，是月底算工资。工人记一本、组长记一本、办公室再抄一遍，三个数字常常不一样。问题出在中间隔了太久：半个月前多做的那一箱，谁也说不准了。',
        '把报工放到机器旁边就简单得多。工人做完一批，扫一下标签或者选一下产品，填上数量，单价按厂里定好的档位自动带出来。次品单独记，返工单独记。组长和老板当天就能看到，有疑问当天就问。',
        '记录按人、按工序、按日期留着，月底的工资从这些记录里直接汇总。工人自己也能看到每一笔是怎么算出来的。账目摆在两边面前，争执自然就少了。',
      ],
      ctaTitle: '给自己的厂开一个账本',
      ctaDescription: '注册工厂账号，先把产品和单价录进去，明天就能报工。',
    },
  ],
])

/**
 * The channel through which a visitor came: the query parameter `channel`, `utm_source` or `scene`. Empty if
 * none is set.
 */
export const channelOf = (query: Record<string, unknown>) =>
  String(query.channel || query.utm_source || query.scene || '').trim()
