/*
 * Creates invitation links and counts their visits. A user's request stores a link with zero
 * visits and returns only its token; the open visit route later finds the link by that token and
 * adds one.
 */
import { randomBytes } from 'node:crypto'
import type { Api } from '../api'
import { text } from '../fields'

declare module '../database' {
  interface Kinds {
    share_link: { user_id: number; scene: string; token: string; visits: number }
  }
}

/** Endpoints for links with which users invite others. Visits are counted by the link's token. */
export function addShareRoutes(api: Api) {
  api.get('/share/status', () => ({ enabled: true, promptEligible: true }))
  api.post('/share/intent', ({ db, user, body }) => {
    const token = randomBytes(12).toString('base64url')
    db.insert('share_link', { user_id: user.id, scene: text(body.scene, 'partner'), token, visits: 0 })
    return { token }
  })
  api.post(
    '/share/visit',
    ({ db, body }) => {
      const link = db.first('share_link', { token: text(body.token) })
      // An unknown token changes nothing and gets a normal reply with recorded set to false.
      if (link) db.change('share_link', link.id, { visits: link.visits + 1 })
      return { recorded: Boolean(link) }
    },
    { open: true },
  )
}
