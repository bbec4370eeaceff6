import type { Component } from 'vue'
import type { RouteMeta } from 'vue-router'
import type { Right } from '@/core/model/people/rights'
import type { FactoryRoleCode } from '@/core/model/user'

declare module 'vue-router' {
  interface RouteMeta {
    /** Names the page in the document title, the bars and to screen readers. */
    title?: string
    /** Entered without signing in. */
    public?: boolean
    /** Only for the service's operators. */
    adminOnly?: boolean
    /** Set by the two layouts: a page of the independent worker, or of a factory. */
    role?: 'independent' | 'factory'
    factoryRole?: FactoryRoleCode[]
    /** Holding any one of them admits, beside the roles. */
    permissions?: Right[]
    /** A page about oneself: closed to whom this right was taken. */
    own?: Right
    /**
     * Tells of the whole factory, so no right opens it that holds for some teams only. What tells of all its people is closed
     * to whoever is in charge of some teams, whatever his rights.
     */
    wholeFactory?: 'money' | 'people'
    /** The page exists only while the factory works this way. */
    productionMode?: 'active' | 'dispatch'
    /** The desktop frame offers a way back to the page one came from. */
    showBack?: boolean
    /** A page outside both layouts that gets a bar with its title and a back arrow. */
    standaloneNav?: 'shell'
    transition?: string
  }
}

type Load = () => Promise<Component>

/** The screens of a room by the names of their routes. */
export type Screens = Record<string, Load>

export function screen(path: string, name: string, title: string, component: Load, access?: RouteMeta) {
  const meta: RouteMeta = { title, ...access }
  return { path, name, component, meta }
}

/** A screen that comes together with what stands around it. */
export const framed = (row: ReturnType<typeof screen>, frame: Load) => ({
  ...row,
  component: async () => (await Promise.all([row.component(), frame()]))[0],
})

/**
 * Describes the screens of a room. Which file each of them is stands in the room's own table, which is loaded with the
 * first of them: the first page must not grow with every screen.
 */
export function room<Table extends Screens>(table: () => Promise<{ default: Table }>) {
  return (path: string, name: keyof Table & string, title: string, access?: RouteMeta) =>
    screen(path, name, title, async () => (await table()).default[name]!(), access)
}
