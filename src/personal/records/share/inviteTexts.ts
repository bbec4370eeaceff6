/**
 * Holds the wording of the two kinds of invitation: joining a factory, and recommending the app to
 * fellow workers. The kind selects a set of labels, and its `messages` function then builds the
 * texts for a chat, each with an icon. Only the factory texts contain the code; the personal ones
 * ignore it.
 */
export type InviteKind = 'factory' | 'personal'

interface InviteWords {
  badge: string
  title: string
  description: string
  codeLabel: string
  share: string
  poster: string
  /** The title of the shared link. */
  linkTitle: string
  /** Messages to copy into a group chat. */
  messages: (code: string) => { icon: string; text: string }[]
}

/**
 * The `Record` type requires a complete set of words for each kind, so a new kind won't compile
 * without one.
 */
export const INVITE_WORDS: Readonly<Record<InviteKind, InviteWords>> = {
  factory: {
    badge: '🏭 入厂邀请',
    title: '邀请员工加入本厂',
    description: '这是入厂邀请：新人注册时填码，已有账号到「我的 → 加入工厂」填码即可加入本厂。',
    codeLabel: '本厂入厂邀请码',
    share: '发送入厂邀请',
    poster: '生成入厂邀请海报',
    linkTitle: 'Kelvra入厂邀请',
    // The code is inserted as it is, so an empty one would leave a gap in each sentence.
    messages: (code) => [
      { icon: '🏭', text: `邀请你加入我们厂，用Kelvra报工领工资。入厂邀请码：${code}。` },
      { icon: '👷', text: `厂里用Kelvra记产量发工资，入厂邀请码 ${code}，注册后填写即可加入本厂。` },
      {
        icon: '📋',
        text: `报工、工资一本清。已有账号可在「我的 → 加入工厂」输入邀请码 ${code}。此码仅用于入厂。`,
      },
    ],
  },
  personal: {
    badge: '🧰 推荐给工友',
    title: '干了一个月，别连该拿多少都说不清',
    description: '计件、日工、计时都能记，工资自动算，月底一眼看清。',
    codeLabel: '我的推广码',
    share: '分享给微信好友/群',
    poster: '生成推荐海报',
    linkTitle: '干了一个月，别连该拿多少都说不清',
    // In each row the first item is the icon and the others are lines of text. The last row
    // becomes the icon 📊 and a text of two lines. The default for `icon` only matters for an empty
    // row.
    messages: () =>
      [
        [
          '🧾',
          '干了一个月，到底干了多少、该拿多少？',
          '月底对账的时候，心里没底最难受。',
          '我现在每天用Kelvra记一笔，数清楚了，话也好说。',
        ],
        [
          '📒',
          '以前记工靠小本子：',
          '丢过一本，湿过一本，还有一本自己都认不出写的啥。',
          '现在记在Kelvra里，翻手机就有。',
        ],
        [
          '🫡',
          '计件的、日工的、按小时的，都能记。',
          '记完工资自动算好，换了手机记录也还在。',
          '工友们可以试试Kelvra。',
        ],
        [
          '👨‍👩‍👦',
          '家里有人在外面干活的，转给他看看：',
          '每天花十秒，把工记下来。',
          '出门在外不容易，挣的每一分都要有数。',
        ],
        ['📊', '天天记一笔，月底不着急。', 'Kelvra，干多少，清清楚楚。'],
      ].map(([icon = '', ...lines]) => ({ icon, text: lines.join('\n') })),
  },
}
