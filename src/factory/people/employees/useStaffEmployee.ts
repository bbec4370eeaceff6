/*
 * Holds the state of the staff roster: one filter key and a search text drive a paged list, while
 * separate requests supply the head counts and the teams. The same keys identify the flat tabs and
 * the nodes of the nested tree, so either can set the filter. `queryOf` turns the key back into
 * query parameters, which is why states and teams must never share a key.
 */
import { computed, reactive, ref } from 'vue'
import { staffApi } from '@/core/api/factory/people'
import { countRows } from '@/core/http/readList'
import type { OrgNode } from '@/core/model/people/staff'
import { useOneTimeQuery } from '@/ui/choices/useOneTimeQuery'
import type { TreeNode } from '@/ui/lists/TreeView.vue'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { usePagedList } from '@/ui/lists/usePagedList'

const STATES = [
  { key: 'all', label: '全部', query: { status: 'all' } },
  { key: 'active', label: '在职', query: { status: 'active' } },
  { key: 'ungrouped', label: '未分组', query: { status: 'ungrouped', ungrouped: 'true' } },
  { key: 'resigned', label: '已离职', query: { status: 'resigned' } },
]
type Counts = Record<string, number>

async function countStates(): Promise<Counts> {
  // The requests run side by side, and one failure rejects the whole set of counts.
  const counts = STATES.map(async ({ key, query }) => {
    // For the ungrouped state, the count sends status `active` together with `ungrouped: 'true'`,
    // whereas the list sends status `ungrouped`.
    const status = key === 'ungrouped' ? 'active' : query.status
    return [key, await countRows((page) => staffApi.getStaff({ ...query, status, ...page }))]
  })
  return Object.fromEntries(await Promise.all(counts)) as Counts
}

const TEAM = 'group_'
const keyOf = ({ id }: OrgNode) => `${TEAM}${id}`

/** Query parameters for the chosen filter: a state or a team. */
function queryOf(filter: string, keyword: string) {
  const state = STATES.find(({ key }) => key === filter)
  // A key that matches no state is taken as a team: `group_7` gives `group_id: '7'`. An empty
  // search text becomes undefined.
  return { ...(state?.query ?? { group_id: filter.slice(TEAM.length) }), keyword: keyword || undefined }
}

/** The teams as a tree. Teams with an unknown parent are on the top level. */
function teamTree(teams: OrgNode[]): TreeNode[] {
  const known = new Set(teams.map(({ id }) => id))
  // A parent that is missing, 0 or not in the list counts as null, so `below(null)` starts with
  // those teams.
  const below = (parent: number | null): TreeNode[] =>
    teams
      .filter(({ parent_id }) => (parent_id && known.has(parent_id) ? parent_id : null) === parent)
      .map((team) => {
        const children = below(team.id)
        const people = team.member_count ?? 0
        // Direct members take precedence: 5 people and 2 sub-teams show "5 人", no people and 2
        // sub-teams "2 组", neither "0 人".
        const note = people || !children.length ? `${people} 人` : `${children.length} 组`
        return { id: keyOf(team), name: team.name, note, children }
      })
  return below(null)
}

/**
 * The roster, filtered either by state or by team, and by search text, with the number of people for each
 * filter.
 */
export function useStaffEmployee() {
  const currentFilter = ref('all')
  const keyword = ref('')
  useOneTimeQuery(['q'], ({ q }) => (keyword.value = q))
  const list = usePagedList(
    () => queryOf(currentFilter.value, keyword.value),
    (query, page) => staffApi.getStaff({ ...query, ...page }),
    { shows: ['staff'] },
  )
  const counts = useLatest(countStates, ['staff'])
  const teams = useRows(staffApi.getGroups, ['staff'])

  // Gives 0 until the counts have loaded.
  const countOf = (key: string) => counts.data?.[key] ?? 0
  const filterTabs = computed(() => [
    ...STATES.map(({ key, label }) => ({ key, label, count: countOf(key) })),
    ...(teams.data ?? []).map((team) => ({
      key: keyOf(team),
      label: team.name,
      count: team.member_count ?? 0,
    })),
  ])
  const tree = computed((): TreeNode[] => [
    ...STATES.map(({ key, label }) => ({ id: key, name: label, note: `${countOf(key)} 人` })),
    ...teamTree(teams.data ?? []),
  ])

  return reactive({ currentFilter, keyword, list, counts, teams, filterTabs, tree, countOf })
}
