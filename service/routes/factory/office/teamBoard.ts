/*
 * Assembles one team's start page by joining three reads: the roster, today's output and the
 * announcements aimed at the team. The team is resolved first, because its id drives both the
 * roster and the announcement filter. The handler writes nothing, and its counts are taken from
 * the finished member list, so figures and list agree.
 */
import type { TeamWorkbench } from '../../../../src/core/model/office/announcements'
import type { Api, ApiRequest } from '../../../api'
import { today } from '../../../clock'
import { visibleTeam } from '../base/managedPeople'
import { ownRows } from '../base/shared'
import { rosterOf } from '../work/teamWork'
import { announcementFilter, announcementView, findAnnouncements } from './announcements'

/** A team's members, whether they have reported today, and the team's announcements. */
function teamBoard(request: ApiRequest): TeamWorkbench {
  const group = visibleTeam(request, request.id)
  // One person may have several records today, so the user ids go into a set that each roster
  // member is looked up in.
  const reported = new Set(ownRows(request, 'output', { work_date: today() }).map(({ user_id }) => user_id))
  const members = rosterOf(request, group).map(({ id, nickname }): TeamWorkbench['members'][number] => ({
    user_id: id,
    nickname,
    avatar: null,
    has_reported: reported.has(id),
  }))
  // The list is cut to twenty before mapping, so views are built only for what is returned. The
  // last step renames creator_name to sender_name and drops the other fields.
  const announcements = findAnnouncements(
    request,
    announcementFilter(request, { role: 'worker', teamId: group.id }),
  )
    .slice(0, 20)
    .map(announcementView(request))
    .map(
      ({
        id,
        title,
        content,
        creator_name,
        created_at,
        is_read,
      }): TeamWorkbench['announcements'][number] => ({
        id,
        title,
        content,
        sender_name: creator_name,
        created_at,
        is_read,
      }),
    )
  return {
    group: { id: group.id, name: group.name, leader_id: group.leader_id },
    members,
    announcements,
    stats: {
      member_count: members.length,
      reported_count: members.filter(({ has_reported }) => has_reported).length,
    },
  }
}

/** Endpoint for a team's start page: who has reported today, and the team's announcements. */
export const addTeamBoardRoutes = (api: Api) => api.get('/factory/groups/:id/dashboard', teamBoard)
