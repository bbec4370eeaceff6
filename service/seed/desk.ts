/*
 * Writes a worker's memos and messages, deriving the monthly wage summaries from the earnings
 * computed here. The texts are stored as finished strings, so work added later does not change
 * them. Work records and a factory must therefore exist beforehand.
 */
import { fenText } from '../../src/core/format/money'
import type { Account } from '../accounts'
import { addDays, minutesFromNow, monthAfter, today } from '../clock'
import type { Database } from '../database'
import { daysWorked, earningsIn, earningsOf, total } from '../earnings'
import type { MemoFields, NotificationFields } from '../routes/messages'

type Message = Omit<NotificationFields, 'user_id'> & { created_at: string }

/** Memos and messages that a worker finds on opening the application. */
export function seedDesk(db: Database, worker: Account, months: string[]) {
  const own = { user_id: worker.id }
  // The defaults come before the caller's fields, so a memo names just what differs from an open,
  // undated one.
  const memo = (fields: Partial<MemoFields> & { content: string }) =>
    db.insert('memo', { ...own, title: null, tags: null, remind_at: null, is_done: 0, ...fields })
  memo({
    title: '找许师傅对账',
    content: '上个月的日工已经结了，加班费再核一遍。\n带上记工流水。',
    tags: '工资,对账',
    remind_at: minutesFromNow(10),
  })
  memo({ content: '买一副新的防割手套', tags: '采购', remind_at: `${addDays(today(), 2)} 09:00:00` })
  memo({ title: '还工具', content: '把游标卡尺还给小陈', is_done: 1 })

  const message = (fields: Message) => db.insert('notification', { ...own, ...fields })
  message({
    type: 'system',
    title: '欢迎使用Kelvra记工',
    summary: '点「记工」就能记下今天的第一笔。',
    content: '点「记工」就能记下今天的第一笔。\n产品单价可以在「产品管理」里改，改价不影响已经记下的工资。',
    is_read: 1,
    created_at: `${months[0]}-01 08:00:00`,
  })
  const earnings = earningsOf(db, worker)
  // The running month gets no summary, because its wages are not final. A summary is dated the
  // first of the following month, and the newest one stays unread.
  for (const month of months.slice(0, -1)) {
    const earned = earningsIn(earnings, month)
    // Converting to numbers drops the leading zero, so "2027-03" reads 3月 in the title.
    const [year, number] = month.split('-').map(Number)
    const summary = `工资 ${fenText(total(earned))}，出工 ${daysWorked(earned)} 天。`
    message({
      type: 'salary',
      title: `${year}年${number}月工资汇总`,
      summary,
      content: `${summary}\n每一笔都在「月报表」里。有记错的，可以在「记工流水」里改。`,
      is_read: month === months.at(-2) ? 0 : 1,
      created_at: `${monthAfter(month)}-01 08:00:00`,
    })
  }
  message({
    type: 'payment',
    title: '还有工钱没收',
    summary: '城南小学教学楼还有未结的日工，可以去「收款」登记。',
    content: '城南小学教学楼还有未结的日工。\n钱到账后，在「收款」里选这个工地登记，未收金额会自动减少。',
    is_read: 0,
    created_at: minutesFromNow(-90),
  })

  const factory = db.first('factory')!
  // The invitation is stored before its message, because the message's JSON content carries the
  // new `invite_id`.
  const invite = db.insert('employment_invite', {
    ...own,
    factory_id: factory.id,
    status: 'pending',
  })
  message({
    type: 'employment_invite',
    title: `${factory.name}邀请您加入`,
    summary: '周建国邀请您到工厂上班，打开后可以确认或拒绝。',
    content: JSON.stringify(
      { invite_id: invite.id, 工厂: factory.name, 邀请人: '周建国', 岗位: '工人' },
      null,
      2,
    ),
    is_read: 0,
    created_at: minutesFromNow(-30),
  })
}
