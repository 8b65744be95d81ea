import { createChromiumPlatform } from '../platform/chromium/platform.ts'
import { startJarn } from './app/start.ts'

startJarn(await createChromiumPlatform())
