import type { Plugin } from 'vite'

export const standInService = (): Plugin => ({ name: 'stand-in-service' })
