/*
 * Publishes announcements to a whole factory or to chosen teams, and records who has read them.
 * One for teams has an `announcement_group` row per team, and each reader gets an
 * `announcement_read` row. Listing, opening and marking as read all go through
 * `announcementFilter`, so a worker can't reach what is meant for other teams; `announcementView`
 * then adds names and counts.
 */
import type { Api, Ask } from '../../api'
import { now } from '../../clock'
import type { Fields, Row } from '../../database'
import { flag, text } from '../../fields'
import { refuse } from '../../refusal'
import { paged } from '../../resource'
import { type Group, membersOf } from './members'
import { byId, groupBy, idsOf, own, ownRows } from './shared'

export interface Announcement extends Fields {
  title: string
  target_all: number
  sender_id: number
}

/** Whoever works in a team sees what is meant for all or for that team; other roles see everything. */
export function announcementFilter(ask: Ask) {
  // A worker without a team looks for links with a null team. Publishing writes real team ids, so
  // none match and only announcements for all remain.
  const { factory_role, group_id = null } = ask.user
  const ofTeam = new Set(ownRows(ask, 'announcement_group', { group_id }).map((link) => link.announcement_id))
  return ({ id, target_all }: Row<Announcement>) =>
    factory_role !== 'worker' || Boolean(target_all) || ofTeam.has(id)
}

/**
 * Loads members, teams and reads once and returns a function for the single rows, so a page of 20
 * needs no further queries.
 */
export function announcementView(ask: Ask) {
  const members = membersOf(ask)
  const names = byId(members)
  const groups = byId(ownRows<Group>(ask, 'group'))
  const links = groupBy(ownRows(ask, 'announcement_group'), (link) => link.announcement_id)
  const reads = groupBy(ownRows(ask, 'announcement_read'), (read) => read.announcement_id)
  return (row: Row<Announcement>) => {
    const teams = (links.get(row.id) ?? []).map((link) => Number(link.group_id))
    // A set, so that someone with two read rows counts once. Readers outside the addressed teams,
    // such as a boss, count too.
    const readers = new Set((reads.get(row.id) ?? []).map((read) => read.user_id))
    return {
      ...row,
      creator_name: names.get(row.sender_id)?.nickname ?? null,
      target_type: row.target_all ? 'all' : 'group',
      target_name: row.target_all ? '全体员工' : teams.map((id) => groups.get(id)?.name).join('、'),
      target_groups: teams,
      read_count: readers.size,
      total_target_count: members.filter(({ group_id }) => row.target_all || teams.includes(group_id ?? 0))
        .length,
      is_read: readers.has(ask.user.id),
    }
  }
}

export function answerAnnouncements(api: Api) {
  const visible = (ask: Ask) => ownRows<Announcement>(ask, 'announcement').filter(announcementFilter(ask))
  // An announcement hidden from the asker gives the same 404 as one that doesn't exist.
  const one = (ask: Ask) => visible(ask).find(({ id }) => id === ask.id) ?? refuse('公告不存在', 404)
  api.get('/factory/announce/unread-count', (ask) => {
    const own = ownRows(ask, 'announcement_read', { user_id: ask.user.id })
    const read = new Set(own.map((each) => each.announcement_id))
    // One's own announcements don't count as unread.
    return {
      count: visible(ask).filter(({ id, sender_id }) => !read.has(id) && sender_id !== ask.user.id).length,
    }
  })
  api.get('/factory/announce', (ask) => {
    const { list, total } = paged(visible(ask).reverse(), ask.query, 20)
    return { list: list.map(announcementView(ask)), total }
  })
  api.get('/factory/announce/:id', (ask) => {
    const announcement = one(ask)
    const names = byId(membersOf(ask))
    // Without the right `member_mgmt` one sees only one's own entry here, though `read_count`
    // still counts everyone.
    const read_users = ownRows(ask, 'announcement_read', { announcement_id: announcement.id })
      .filter(({ user_id }) => user_id === ask.user.id || ask.may('member_mgmt'))
      .map((read) => {
        const name = names.get(Number(read.user_id))?.nickname ?? null
        return { user_id: read.user_id, name, user_name: name, avatar: null, read_at: read.read_at }
      })
    return { ...announcementView(ask)(announcement), read_users }
  })
  api.post('/factory/announce/:id/read', (ask) => {
    const read = { announcement_id: one(ask).id, user_id: ask.user.id }
    // Reading again adds no row, so `read_at` keeps the first time.
    if (!ownRows(ask, 'announcement_read', read).length)
      ask.db.insert('announcement_read', { factory_id: ask.factoryId, ...read, read_at: now() })
    return read
  })
  api.post('/factory/announce', (ask) => {
    ask.demand('member_mgmt')
    const { body, db, factoryId } = ask
    // Each team is looked up in this factory before anything is stored, so an unknown id leaves no
    // half-published announcement.
    const teams = idsOf(body.target_group_ids).map((id) => own(ask, 'group', id, '班组不存在').id)
    if (!flag(body.target_all) && !teams.length) refuse('请选择发送对象')
    const announcement = db.insert('announcement', {
      factory_id: factoryId,
      title: text(body.title, 60) || refuse('请输入标题'),
      content: text(body.content, 2000) || refuse('请输入内容'),
      sender_id: ask.user.id,
      target_all: Number(flag(body.target_all)),
    })
    // If the announcement is for all, teams sent along are dropped.
    if (!announcement.target_all)
      for (const group_id of teams)
        db.insert('announcement_group', { factory_id: factoryId, announcement_id: announcement.id, group_id })
    return announcement
  })
}
