import { findChromium } from '../../../../practice/mac/chromium/launch.ts'
import { createChromiumLauncher } from './launch-chromium.ts'

/** Starts the real Chromium of this machine. Its windows are not shown, and no outside host is reached. */
export const launchForTests = createChromiumLauncher({
  settings: {
    JARN_CHROMIUM: findChromium(process.env),
    JARN_CHROMIUM_ARGUMENTS: JSON.stringify([
      ...['--headless', '--disable-background-networking', '--no-proxy-server'],
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE *.localhost',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ]),
  },
  environment: () => ({ PATH: process.env.PATH, HOME: process.env.HOME }),
  install: async () => {
    throw new Error('Tests download nothing.')
  },
})
