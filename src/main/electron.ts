/*
 * Creates the Electron platform and starts Jarn on it.
 */
import { createElectronPlatform } from '../platform/electron/platform.ts'
import { startJarn } from './app/start.ts'

startJarn(createElectronPlatform())
