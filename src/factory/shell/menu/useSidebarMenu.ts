import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { isInUse } from '@/shell/routing/access'
import { localStore } from '@/platform/device/storage'
import { canAccessMeta, filterMenu, isActiveEntry, pagePath, type FactoryMenuItem } from './factoryMenu'

const COLLAPSED = 'sidebar_collapsed'

/** The menu as this person may see it, with what is open and where one is. */
export function useSidebarMenu() {
  const route = useRoute()
  const router = useRouter()
  const user = useUserStore()
  const factory = useFactoryStore()

  const userRole = computed(
    () => user.userInfo?.factory_role || user.factoryInfo?.role || user.userInfo?.role,
  )
  /** An address without a page of its own hides nothing. */
  function canAccessRoute(path: string): boolean {
    const page = router.getRoutes().find((each) => each.path === pagePath(path))
    if (!page) return true
    return (
      canAccessMeta(page.meta, userRole.value, user.hasPermission) && isInUse(page, factory.productionMode)
    )
  }
  const menuGroups = computed(() =>
    filterMenu(
      (item) => canAccessRoute(item.path) && canAccessMeta(item, userRole.value, user.hasPermission),
    ),
  )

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
    userRole,
    canAccessRoute,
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
