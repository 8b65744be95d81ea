/*
 * Builds both ways to start the browser, with the automation library and by hand, from one set of
 * settings, so that they can take turns on the same profile. Where no Chromium is found, a test
 * fails instead of downloading one.
 */
import { spawn } from 'node:child_process'
import { findChromium } from '../../../../practice/mac/chromium/launch.ts'
import { createChromiumLauncher } from './launch-chromium.ts'
import { createByHandStarter } from './sign-in/sign-in-by-hand.ts'

/** The real Chromium of this machine. Its windows are not shown, and no outside host is reached. */
const PROGRAM = {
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
}

export const launchForTests = createChromiumLauncher(PROGRAM)

/**
 * The name is fixed, so `end` sends SIGINT whatever system runs the tests.
 */
export const startByHandForTests = createByHandStarter({
  ...PROGRAM,
  os: { name: 'linux', spawn: (tool, args, options = {}) => spawn(tool, args, options) },
})
