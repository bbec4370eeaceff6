import { isNativePlatform } from '../hosts/native'
import { isHarmonyBuild } from '../page/build'
import { isInWechat } from './files'

/** Web views of applications pass over the page's wish to be printed, without a word. */
export const canPrint = () => !isNativePlatform() && !isHarmonyBuild && !isInWechat()
