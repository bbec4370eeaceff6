import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { type FactoryMenuItem, isActiveEntry, menuOf, pagePath } from './factoryMenu'

const COLLAPSED = 'sidebar_collapsed'

/** The menu as this person may see it, with what is open and where one is. */
export function useSidebarMenu() {
  const route = useRoute()
  const router = useRouter()
  const user = useUserStore()
  const factory = useFactoryStore()

  const menuGroups = computed(() => menuOf(user, (path) => router.resolve(path), factory.productionMode))

  const holdsPage = ({ path, children = [] }: FactoryMenuItem) =>
    [path, ...children.map((child) => child.path)].some((each) => pagePath(each) === route.path)
  const currentBreadcrumbGroup = computed(() =>
    route.path === '/factory/dashboard'
      ? null
      : (menuGroups.value.find(({ items }) => items.some(holdsPage))?.label ?? ''),
  )

  const sidebarCollapsed = ref(localStore.get(COLLAPSED) === 'true')
  const expandedSubMenus = ref(new Set<string>())

  return {
    menuGroups,
    currentBreadcrumbGroup,
    unreadBadge: computed(() => factory.unreadAnnounceCount),
    isActiveItem: (item: FactoryMenuItem) => isActiveEntry(item, route.path),
    sidebarCollapsed,
    toggleSidebar() {
      sidebarCollapsed.value = !sidebarCollapsed.value
      localStore.set(COLLAPSED, String(sidebarCollapsed.value))
    },
    expandedSubMenus,
    toggleSubMenu(key: string) {
      const open = new Set(expandedSubMenus.value)
      if (!open.delete(key)) open.add(key)
      expandedSubMenus.value = open
    },
  }
}
