import { readFen } from '@/core/format/typedNumber'
import { groupBy } from '@/core/groupBy'
import { yuanText } from '@/core/format/money'
import type { NewOtherIncome } from '@/core/model/pay/wages'
import type { StaffMember } from '@/core/model/people/staff'

const NO_GROUP = '未分组'

export interface Team {
  /** 0 for employees without a team. */
  id: number
  name: string
  members: StaffMember[]
}

const collator = new Intl.Collator('zh-CN')

/** Groups employees by team, those without a team last. */
export function teamsOf(workers: readonly StaffMember[], names: ReadonlyMap<number, string>): Team[] {
  const teams = Array.from(
    groupBy(workers, ({ group_id }) => Number(group_id) || 0),
    ([id, members]) => ({ id, name: id ? (names.get(id) ?? `组 ${id}`) : NO_GROUP, members }),
  )
  return teams.sort((a, b) => Number(!a.id) - Number(!b.id) || collator.compare(a.name, b.name))
}

/**
 * The teams with only those members whose name or phone contains the search text. Teams without any are left
 * out.
 */
export function filterTeams(teams: readonly Team[], searchText: string): readonly Team[] {
  const wanted = searchText.trim().toLowerCase()
  if (!wanted) return teams
  return teams
    .map((team) => ({
      ...team,
      members: team.members.filter(
        ({ name, phone }) => name.toLowerCase().includes(wanted) || phone?.includes(wanted),
      ),
    }))
    .filter(({ members }) => members.length)
}

/**
 * Team and last digits of the phone number, to distinguish people with the same name; the id if both are
 * missing.
 */
export function personDetail({ id, phone }: StaffMember, team: Team): string {
  const digits = String(phone ?? '').replace(/\D/g, '')
  const facts = [team.id ? team.name : '', digits.length >= 4 ? `尾号 ${digits.slice(-4)}` : '']
  return facts.filter(Boolean).join(' · ') || `ID ${id}`
}

/** For example "加班 · 12 人 × ¥200.00元". */
export const incomeTitle = ({
  description,
  user_ids,
  amount,
}: Pick<NewOtherIncome, 'description' | 'user_ids' | 'amount'>) =>
  `${description} · ${user_ids.length} 人 × ${yuanText(amount)}`

/** The typed amount in yuan, or 0 if it is invalid. */
export const typedYuan = (text: string) => (readFen(text) ?? 0) / 100
