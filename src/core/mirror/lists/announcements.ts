import { isShopFloor } from '../../model/work/shopFloor'
import type { Id } from '../../api/types'
import type { ListReply } from '../../http/readList'
import type {
  Announcement,
  AnnouncementReader,
  AnnouncementReadStats,
} from '../../model/office/announcements'
import type { OrgNode, StaffMember } from '../../model/people/staff'
import { idOf, useUserStore } from '../../stores/user'
import {
  byId,
  firstNotBlank,
  localPage,
  isNotBlank,
  hasOnlyKnownFilters,
  isSame,
  latestFirst,
  localFirst,
  pageOf,
  type Paging,
  readLocalFirst,
  readLocalTable,
  staffId,
} from './local'
import { isEmployed } from './people'

/** A team that an announcement is for. */
interface TeamLink {
  announcement_id: Id
  group_id: Id
}

interface Reading {
  announcement_id: Id
  user_id: Id | null
  read_at?: string | null
  user_name?: string | null
  name?: string | null
  avatar?: string | null
}

type Person = StaffMember & { avatar?: string | null }

/** Fills in the authors' current names; for former staff, the name that the service returned. */
export function fillCreatorNames(announcements: Announcement[], staff: Person[]): Announcement[] {
  const person = byId(staff, staffId)
  return announcements.map((each) => ({
    ...each,
    creator_name: firstNotBlank(person.get(String(each.sender_id))?.name, each.creator_name),
  }))
}

/**
 * Fills in the current names of the teams that each announcement is for. Teams of a workshop that is also
 * addressed are left out.
 */
export function fillTargetNames(announcements: Announcement[], links: TeamLink[], nodes: OrgNode[]) {
  const node = byId(nodes, ({ id }) => id)
  return announcements.map((each) => {
    const teams = links.filter((link) => isSame(link.announcement_id, each.id)).map((link) => link.group_id)
    const named = teams.flatMap((id) => node.get(String(id)) ?? [])
    const heads = named.filter(({ parent_id }) => !teams.some((id) => isSame(id, parent_id)))
    if (Number(each.target_all) === 1 || !teams.length || named.length < teams.length) return each
    return { ...each, target_name: heads.map(({ name }) => name).join('、') }
  })
}

interface Viewer extends Paging {
  role?: string | null
  team?: Id | null
}

/**
 * One page of the announcements that the user may read, newest first. Workers and their leaders get only
 * those for everybody or for their own team.
 */
export function filterAnnouncements(
  announcements: Announcement[],
  links: TeamLink[],
  { role, team, ...paging }: Viewer,
) {
  const ofTeam = new Set(
    links
      .filter(({ group_id }) => isNotBlank(team) && isSame(group_id, team))
      .map((link) => String(link.announcement_id)),
  )
  const visible = announcements
    .filter(({ id, target_all }) => !isShopFloor(role) || Number(target_all) === 1 || ofTeam.has(String(id)))
    .map((each) => ({
      ...each,
      read_count: Number(each.read_count) || 0,
      total_target_count: Number(each.total_target_count) || 0,
    }))
  latestFirst(visible, ({ created_at }) => created_at)
  return { list: pageOf(visible, paging), total: visible.length }
}

/** The number of employees that an announcement is for; null if this device has no staff list. */
export function countTargetStaff(
  { id, target_all }: Announcement,
  links: TeamLink[],
  staff: Person[],
): number | null {
  const employed = staff.filter(isEmployed)
  if (!isNotBlank(id) || !employed.length) return null
  if (Number(target_all) === 1) return employed.length
  const teams = links.filter((link) => isSame(link.announcement_id, id)).map((link) => String(link.group_id))
  const addressed = employed.filter(({ group_id }) => teams.includes(String(group_id)))
  return new Set(addressed.map((person) => String(staffId(person)))).size
}

/**
 * The numbers of recipients, and of those who have and haven't read the announcement; null if this device has
 * no staff list.
 */
export function computeReadStats(
  announcement: Announcement,
  reads: Reading[],
  links: TeamLink[],
  staff: Person[],
): AnnouncementReadStats | null {
  const total = countTargetStaff(announcement, links, staff)
  if (total === null) return null
  const ownReads = reads.filter((each) => isSame(each.announcement_id, announcement.id))
  const read = new Set(ownReads.map(({ user_id }) => String(user_id))).size
  return { total, read, unread: Math.max(0, total - read) }
}

/** The people who have read an announcement, in the order in which they read it. */
export function listReadUsers(announcementId: Id, reads: Reading[], staff: Person[]): AnnouncementReader[] {
  const person = byId(staff, staffId)
  return reads
    .flatMap((read) => {
      if (!isSame(read.announcement_id, announcementId) || read.user_id == null) return []
      const reader = person.get(String(read.user_id))
      const name = reader?.name ?? read.user_name ?? read.name ?? null
      const avatar = reader?.avatar ?? read.avatar ?? null
      return { user_id: read.user_id, name, user_name: name, avatar, read_at: read.read_at ?? null }
    })
    .sort((one, other) => ((one.read_at ?? '') < (other.read_at ?? '') ? -1 : 1))
}

/** The user's role and team, which decide what he may read; undefined if his team is unknown here. */
function viewerAmong(staff: Person[] | null) {
  const { factoryInfo, userInfo } = useUserStore()
  const own = byId(staff, staffId).get(String(idOf(userInfo)))
  const role = factoryInfo?.role ?? userInfo?.factory_role
  return isShopFloor(role) && !own ? undefined : { role, team: own?.group_id }
}

const isComplete = ({ id, title }: Announcement) => isNotBlank(id) && isNotBlank(title)

/** A page of announcements from the mirror or, through `load`, from the service: see `localFirst`. */
export const announcements = (query: Paging, load: () => Promise<ListReply<Announcement>>) =>
  localFirst(
    '[announceApi] local list',
    async () => {
      if (!hasOnlyKnownFilters(query)) return
      const [links, rows] = [
        await readLocalFirst<TeamLink>('announcement_groups'),
        await readLocalFirst<Announcement>('announcements'),
      ]
      if (!rows?.length) return
      const staff = await readLocalTable<Person>('factory_users')
      const viewer = viewerAmong(staff)
      if (!viewer) return
      const nodes = await readLocalFirst<OrgNode>('work_groups')
      const named = fillTargetNames(fillCreatorNames(rows, staff ?? []), links ?? [], nodes ?? [])
      const { list, total } = filterAnnouncements(named, links ?? [], { ...query, ...viewer })
      if (list.every(isComplete)) return localPage(list, total)
    },
    load,
  )

/** Whether this device has the whole staff. Managers of some teams have only the members of these. */
const holdsEverybody = (staff: Person[], nodes: OrgNode[]) =>
  nodes.every(
    ({ id, member_count = 0 }) => staff.filter(({ group_id }) => isSame(group_id, id)).length >= member_count,
  )

/** One announcement with its teams, readers and the staff; undefined if this device lacks any of them. */
async function findAnnouncement(id: Id) {
  const rows = await readLocalFirst<Announcement>('announcements')
  const found = rows?.find((row) => isSame(row.id, id))
  if (!found) return
  const links = await readLocalFirst<TeamLink>('announcement_groups')
  const reads = await readLocalFirst<Reading>('announcement_reads')
  const staff = await readLocalFirst<Person>('factory_users')
  const nodes = await readLocalFirst<OrgNode>('work_groups')
  if (!links || !reads || !staff || !nodes || !holdsEverybody(staff, nodes)) return
  const [named] = fillTargetNames(fillCreatorNames([found], staff), links, nodes)
  return { announcement: named!, links, reads, staff }
}

/** An announcement with readers, from the mirror or, through `load`, from the service: see `localFirst`. */
export const announcement = (id: Id, load: () => Promise<Announcement>) =>
  localFirst(
    '[announceApi] local detail',
    async () => {
      const details = await findAnnouncement(id)
      if (!details || !isComplete(details.announcement)) return
      const target_groups = details.links
        .filter((link) => isSame(link.announcement_id, id))
        .map(({ group_id }) => group_id)
      const read_users = listReadUsers(id, details.reads, details.staff)
      const is_read = read_users.some(({ user_id }) => isSame(user_id, idOf(useUserStore().userInfo)))
      return { ...details.announcement, target_groups, read_users, is_read, source: 'local' }
    },
    load,
  )

/**
 * How many people an announcement is for, and how many of them have read it. Calculated from the
 * mirror or, through `load`, by the service: see `localFirst`.
 */
export const readStats = (id: Id, load: () => Promise<AnnouncementReadStats>) =>
  localFirst(
    '[announceApi] local readStats',
    async () => {
      const details = await findAnnouncement(id)
      const stats =
        details && computeReadStats(details.announcement, details.reads, details.links, details.staff)
      return stats ? { ...stats, source: 'local' } : undefined
    },
    load,
  )
