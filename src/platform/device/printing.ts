import { isNativePlatform } from '../hosts/native'
import { isHarmonyBuild } from '../page/build'
import { isInWechat } from './files'

/** Whether the page can be printed. Web views inside apps silently ignore `window.print()`. */
export const canPrint = () => !isNativePlatform() && !isHarmonyBuild && !isInWechat()
