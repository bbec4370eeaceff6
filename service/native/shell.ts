type Call = (plugin: string, operation: string, options?: object) => Promise<unknown>

/**
 * Puts on the page what a native shell puts there, so that the application believes it runs inside one. `plugins` names
 * the operations of each plugin. It is also sent to the browser as text: it may use nothing from outside itself.
 */
export function installNativeShell(
  page: object,
  plugins: Record<string, string[]>,
  call: Call,
  platform = 'android',
) {
  const headerOf = ([name, operations]: [string, string[]]) => ({
    name,
    methods: operations.map((operation) => ({ name: operation, rtype: 'promise' })),
  })
  Object.assign(page, {
    androidBridge: platform === 'android' ? { postMessage: () => undefined } : undefined,
    Capacitor: {
      isNativePlatform: () => true,
      getPlatform: () => platform,
      isPluginAvailable: (name: string) => name in plugins,
      PluginHeaders: Object.entries(plugins).map(headerOf),
      nativePromise: call,
    },
  })
}
