import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { useWideWindow } from '@/ui/page/windowWidth'
import { type FactoryMenuItem, isActiveEntry, menuOf, pagePath } from './factoryMenu'

const COLLAPSED = 'sidebar_collapsed'

/**
 * The user's menu, the group of the current page, and which parts are collapsed. Whether the whole
 * sidebar is collapsed is stored on the device.
 */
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

  /** Until the user chooses, the sidebar is collapsed in small windows, because tables need the width. */
  const hasRoom = useWideWindow(1100)
  const storedChoice = ref(localStore.get(COLLAPSED))
  const sidebarCollapsed = computed(() =>
    storedChoice.value ? storedChoice.value === 'true' : !hasRoom.value,
  )
  const expandedSubMenus = ref(new Set<string>())

  return {
    menuGroups,
    currentBreadcrumbGroup,
    unreadBadge: computed(() => factory.unreadAnnounceCount),
    isActiveItem: (item: FactoryMenuItem) => isActiveEntry(item, route.path),
    sidebarCollapsed,
    toggleSidebar() {
      storedChoice.value = String(!sidebarCollapsed.value)
      localStore.set(COLLAPSED, storedChoice.value)
    },
    expandedSubMenus,
    toggleSubMenu(key: string) {
      const open = new Set(expandedSubMenus.value)
      if (!open.delete(key)) open.add(key)
      expandedSubMenus.value = open
    },
  }
}
