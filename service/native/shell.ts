type Call = (plugin: string, operation: string, options?: object) => Promise<unknown>

/**
 * Makes the application believe that it runs inside a native shell. `plugins` names the operations of each
 * plugin. The function is also sent to the browser as text, so it can't use anything from outside itself.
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
