import type { Component } from 'vue'
import type { RouteMeta } from 'vue-router'
import type { Right } from '@/core/model/people/rights'
import type { FactoryRoleCode } from '@/core/model/user'

declare module 'vue-router' {
  interface RouteMeta {
    /** Shown in the document title and the bars, and read out by screen readers. */
    title?: string
    /** Can be opened without signing in. */
    public?: boolean
    /** Only for the service's operators. */
    adminOnly?: boolean
    /** Set by the layout: a page for independent workers, or a page of a factory. */
    role?: 'independent' | 'factory'
    factoryRole?: FactoryRoleCode[]
    /** Any one of these rights opens the page, as an alternative to `factoryRole`. */
    permissions?: Right[]
    /** For pages with the user's own data: closed to users who lack this right. */
    own?: Right
    /**
     * The page shows data of the whole factory. Rights that hold for some teams only don't open it. Pages
     * about all people ("people") are closed to users who only lead some teams, whatever their rights.
     */
    wholeFactory?: 'money' | 'people'
    /** The page is only available in this production mode. */
    productionMode?: 'active' | 'dispatch'
    /** The factory's layout shows a back arrow to the page from which this one was opened. */
    showBack?: boolean
    /** Gives a page outside both layouts a bar with its title and a back arrow. */
    standaloneNav?: 'shell'
    transition?: string
  }
}

type Load = () => Promise<Component>

/** The components of a folder's screens by route name. */
export type Screens = Record<string, Load>

/** Creates the route of one screen. */
export function screen(path: string, name: string, title: string, component: Load, access?: RouteMeta) {
  const meta: RouteMeta = { title, ...access }
  return { path, name, component, meta }
}

/**
 * Returns the route with a preload of the frame that `App.vue` puts around its screen, so that both are
 * downloaded at the same time.
 */
export const withFramePreload = (row: ReturnType<typeof screen>, frame: Load) => ({
  ...row,
  component: async () => (await Promise.all([row.component(), frame()]))[0],
})

/**
 * Returns a function that creates the routes of one folder's screens. The folder's table of components is
 * only loaded when the first of them is opened, to keep the first download small.
 */
export function screensOf<Table extends Screens>(table: () => Promise<{ default: Table }>) {
  return (path: string, name: keyof Table & string, title: string, access?: RouteMeta) =>
    screen(path, name, title, async () => (await table()).default[name]!(), access)
}
