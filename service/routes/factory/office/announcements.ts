/*
 * Publishes announcements, decides who may see each one, and works out recipients and readers on
 * request. Publishing writes one announcement and a link for each receiving team;
 * announcementFilter uses the links for visibility, and announcementView combines them with the
 * read marks. Both load their rows once and return a function that can be applied to many
 * announcements. The counts aren't stored, so they follow the present members and teams.
 */
import type {
  Announcement as Notice,
  AnnouncementReader,
  AnnouncementReadStats,
  NewAnnouncement,
  SendTarget,
} from '../../../../src/core/model/office/announcements'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, ApiRequest } from '../../../api'
import { now } from '../../../clock'
import type { StoredForm, Row, AllFields } from '../../../database'
import { flag, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { type Group, withSubgroups } from '../base/teams'
import { membersOf } from '../base/members'
import { managedTeams } from '../base/managedPeople'
import { audit, byId, groupBy, idsOf, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    /**
     * The form leaves out target_group_ids because the teams are kept as rows of their own, in
     * announcement_group.
     */
    announcement: StoredForm<Omit<NewAnnouncement, 'target_group_ids'>, Announcement>
    announcement_group: { announcement_id: number; group_id: number }
    announcement_read: { announcement_id: number; user_id: number; read_at: string }
  }
}

export type Announcement = {
  title: string
  content: string
  target_all: 0 | 1
  sender_id: number
}

/**
 * Used when the caller of announcementFilter names no other audience. A missing team becomes null.
 */
const ownAudience = ({ user }: ApiRequest) => ({ role: user.factory_role, teamId: user.group_id ?? null })

/**
 * Returns a filter for the announcements that the user may see, or a person with the given role and team. On
 * the shop floor, these are the ones for everyone or for his team.
 */
export function announcementFilter(request: ApiRequest, { role, teamId } = ownAudience(request)) {
  // The person's own team is enough here, without looking at its parents, because publish also
  // stores a link for each subgroup of a selected team.
  const ofTeam = new Set(
    ownRows(request, 'announcement_group', { group_id: teamId }).map((link) => link.announcement_id),
  )
  // Anyone whose role isn't on the shop floor passes for every row, even if it was sent to a
  // single team.
  return ({ id, target_all }: Row<Announcement>) =>
    !isShopFloor(role) || Boolean(target_all) || ofTeam.has(id)
}

/** The announcements that match, newest first. */
export const findAnnouncements = (request: ApiRequest, matches: (row: Row<Announcement>) => boolean) =>
  ownRows(request, 'announcement')
    .filter(matches)
    .sort((a, b) => b.created_at.localeCompare(a.created_at) || b.id - a.id)

/** Returns a function that adds the recipients and the number of readers to an announcement. */
export function announcementView(request: ApiRequest) {
  // The lookups are built when the view is created, so rows inserted later don't appear in it.
  // That is why publish has to create its view after it has inserted the links.
  const members = membersOf(request)
  const names = byId(members)
  const groups = byId(ownRows(request, 'group'))
  const links = groupBy(ownRows(request, 'announcement_group'), (link) => link.announcement_id)
  const reads = groupBy(ownRows(request, 'announcement_read'), (read) => read.announcement_id)
  return (row: Row<Announcement>): AllFields<Notice, 'read_users'> & Row<Announcement> => {
    // With workshop 1 and its teams 2 and 3 selected as a whole, this holds 1, 2 and 3. The name
    // shows only 1, but the members of all three are counted.
    const teams = (links.get(row.id) ?? []).map((link) => link.group_id)
    // If a whole workshop was selected, its teams aren't listed.
    const named = teams.filter((id) => !teams.includes(groups.get(id)?.parent_id ?? 0))
    // The set counts a person once, however many read marks there are.
    const readers = new Set((reads.get(row.id) ?? []).map((read) => read.user_id))
    return {
      ...row,
      creator_name: names.get(row.sender_id)?.nickname ?? null,
      target_type: row.target_all ? 'all' : 'group',
      target_name: row.target_all
        ? '全体员工'
        : named.map((id) => groups.get(id)?.name ?? '已撤销的班组').join('、'),
      target_groups: teams,
      read_count: readers.size,
      total_target_count: members.filter(({ group_id }) => row.target_all || teams.includes(group_id ?? 0))
        .length,
      is_read: readers.has(request.user.id),
    }
  }
}

/** The teams to which the user may send announcements, as a tree. */
function sendTargets(request: ApiRequest) {
  // No value here means no limit, and all groups stay in the tree.
  const teams = managedTeams(request)
  const groups = ownRows(request, 'group').filter(({ id }) => !teams || teams.has(id))
  const members = membersOf(request)
  // With null, this finds the roots: groups whose parent isn't in the filtered list. If a user
  // manages team 5 but not its workshop 2, team 5 thus appears at the top instead of getting lost.
  const below = (parent: Row<Group> | null): AllFields<SendTarget>[] =>
    groups
      .filter(({ parent_id }) =>
        parent ? parent_id === parent.id : !groups.some(({ id }) => id === parent_id),
      )
      .map((group) => {
        // The count includes the members of all groups below, so a parent's number already
        // contains those of its children and they mustn't be added up.
        const whole = withSubgroups(groups, [group.id])
        return {
          id: group.id,
          name: group.name,
          member_count: members.filter(({ group_id }) => whole.has(group_id ?? 0)).length,
          children: below(group),
        }
      })
  return below(null)
}

/**
 * Returns nothing, so callers rely on refuse to break off the request.
 */
function needPublisher({ user }: ApiRequest) {
  if (user.factory_role !== 'boss' && user.factory_role !== 'manager')
    refuse('仅老板和管理员可以发布公告', 403)
}

/**
 * All checks come before the first insert. Even the title and content are checked while the row is
 * being put together, so a refused request leaves nothing behind.
 */
function publish(request: ApiRequest) {
  needPublisher(request)
  const { body, db, factoryId } = request
  const groups = ownRows(request, 'group')
  // For a user without a limit this holds every group of the factory, so the check below also
  // rejects ids that belong to no group.
  const managed = managedTeams(request) ?? new Set(groups.map(({ id }) => id))
  const toAll = flag(body.target_all)
  const requestedTeams = toAll ? [] : idsOf(body.target_group_ids)
  if (toAll && managedTeams(request)) refuse('您只负责部分班组，请选择接收班组', 403)
  if (!toAll && !requestedTeams.length) refuse('请选择接收班组')
  if (!requestedTeams.every((id) => managed.has(id))) refuse('接收班组不在您的管理范围内', 403)
  const announcement = db.insert('announcement', {
    factory_id: factoryId,
    title: text(body.title, 'title') || refuse('请输入公告标题'),
    content: text(body.content, 'page') || refuse('请输入公告内容'),
    sender_id: request.user.id,
    target_all: toAll ? 1 : 0,
  })
  // The subgroups are fixed at this moment. A team that is added to the workshop later has no
  // link, and its workers won't see the announcement.
  for (const group_id of withSubgroups(groups, requestedTeams))
    db.insert('announcement_group', { factory_id: factoryId, announcement_id: announcement.id, group_id })
  audit(request, '公告', `发布公告：${announcement.title}`)
  return announcementView(request)(announcement)
}

/** Endpoints for publishing and reading announcements, and for who has read them. */
export function addAnnouncementRoutes(api: Api) {
  // The filter comes before the search by id, so an announcement that is hidden from the user
  // gives the same 404 as one that doesn't exist.
  const visibleAnnouncement = (request: ApiRequest) =>
    findAnnouncements(request, announcementFilter(request)).find(({ id }) => id === request.id) ??
    refuse('公告不存在', 404)
  api.get('/factory/announce/unread-count', (request) => {
    const own = ownRows(request, 'announcement_read', { user_id: request.user.id })
    const read = new Set(own.map((each) => each.announcement_id))
    // The sender's own announcements aren't counted, even if he has no read mark for them.
    const unread = findAnnouncements(request, announcementFilter(request)).filter(
      ({ id, sender_id }) => !read.has(id) && sender_id !== request.user.id,
    )
    return { count: unread.length }
  })
  api.get('/factory/announce/send-targets', (request) => {
    needPublisher(request)
    return sendTargets(request)
  })
  api.get('/factory/announce', (request) => {
    const { list, total } = paged(findAnnouncements(request, announcementFilter(request)), request.query, 20)
    return { list: list.map(announcementView(request)), total }
  })
  api.get('/factory/announce/:id', (request): AllFields<Notice> => {
    const announcement = visibleAnnouncement(request)
    // A reader who is no longer among the members stays in the list, with null as the name.
    const names = byId(membersOf(request))
    const read_users = ownRows(request, 'announcement_read', { announcement_id: announcement.id }).map(
      (read): AnnouncementReader => {
        const name = names.get(read.user_id)?.nickname ?? null
        return { user_id: read.user_id, name, user_name: name, avatar: null, read_at: read.read_at }
      },
    )
    return { ...announcementView(request)(announcement), read_users }
  })
  api.get('/factory/announce/:id/read-stats', (request): AnnouncementReadStats => {
    const { total_target_count: total = 0, read_count: read = 0 } = announcementView(request)(
      visibleAnnouncement(request),
    )
    // There can be more readers than recipients, since office roles may open announcements for
    // teams they don't belong to. With 3 recipients and 5 readers, the result is 0 and not -2.
    return { total, read, unread: Math.max(0, total - read) }
  })
  api.post('/factory/announce/:id/read', (request) => {
    const read = { announcement_id: visibleAnnouncement(request).id, user_id: request.user.id }
    // Reading again adds no second row and keeps the time of the first reading.
    if (!ownRows(request, 'announcement_read', read).length)
      request.db.insert('announcement_read', { factory_id: request.factoryId, ...read, read_at: now() })
    return read
  })
  api.post('/factory/announce', publish)
}
