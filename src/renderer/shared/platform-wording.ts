import { localizeOwnLine } from '../../shared/island/platform-wording.ts'

const bridgePlatform: string | undefined = globalThis.window?.jarn?.platform

export const IS_WIN = bridgePlatform ? bridgePlatform === 'win32' : navigator.userAgent.includes('Windows')
export const RENDERER_PLATFORM = IS_WIN ? 'win32' : 'darwin'

/** Rewords one of Jarn's own lines for the platform that the page runs on. */
export const ownLine = (text: string) => localizeOwnLine(text, RENDERER_PLATFORM)
