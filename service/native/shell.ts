type Call = (operation: string, options?: object) => Promise<unknown>

/**
 * Puts on the page what a native shell puts there, so that the application believes it runs inside one. It is also sent
 * to the browser as text: it may use nothing from outside itself.
 */
export function installNativeShell(page: object, operations: string[], call: Call) {
  const plugin = 'CapacitorSQLite'
  Object.assign(page, {
    androidBridge: { postMessage: () => undefined },
    Capacitor: {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      isPluginAvailable: (name: string) => name === plugin,
      PluginHeaders: [{ name: plugin, methods: operations.map((name) => ({ name, rtype: 'promise' })) }],
      nativePromise: (_plugin: string, operation: string, options?: object) => call(operation, options),
    },
  })
}
