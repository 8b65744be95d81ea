/*
 * Writes two blocks of text that tell a developer which build is running and with what settings.
 * One goes to the log of an instance that starts, the other to the console of a launch that gives
 * way to a running instance. They depend on each other: the warning tells the reader to search the
 * log for the tag that the banner puts on its lines.
 */
import type { Application } from '../../platform/application.ts'
import { type DesktopConfig, describeConfig } from '../config/configuration.ts'
import type { EnvFileStatus } from '../config/env-file.ts'
import { describeSentryRuntime } from '../logging/error-reports.ts'
import { describeProcessAge } from '../logging/log.ts'

/**
 * What is known early enough for both texts; the banner needs the configuration and the login item
 * as well.
 */
export interface LaunchFacts {
  application: Pick<Application, 'version' | 'runtime' | 'packaged'>
  envFile: EnvFileStatus
  logPath: string
}

interface RuntimeFacts extends LaunchFacts {
  config: DesktopConfig
  /** Where a development build's pages come from, or null. */
  rendererUrl: string | null
  /** The login item's line. */
  loginItem: string
}

/** Logs this instance's runtime facts under the tag "jarn-runtime". */
export function logRuntimeBanner(facts: RuntimeFacts): void {
  const { application, envFile, config, rendererUrl, loginItem, logPath } = facts
  const { version, runtime, packaged } = application
  // Shown only when no .env file was found, to say where one was looked for.
  const searched = envFile.searched.join(' , ')
  const items = [
    [`v${version}`, runtime, packaged ? 'PACKAGED build' : 'dev build', describeProcessAge()].join(' | '),
    `cwd ${process.cwd()}`,
    `renderer ${rendererUrl ?? '(bundled out/renderer)'}`,
    `.env ${envFile.path ?? `NONE FOUND — searched ${searched} — every flag below is a BUILT-IN DEFAULT`}`,
    ...describeConfig(config),
    describeSentryRuntime(),
    loginItem,
    `log ${logPath}`,
  ]
  // The frame's lines are equally long: 20 characters of title and 58 dashes here, a corner and 77
  // dashes at the end, 78 each.
  console.log(`[jarn-runtime] ┌─ runtime identity ${'─'.repeat(58)}`)
  // Each entry carries the tag, as the search in the warning below would miss it otherwise. That
  // search shows 20 lines: the frame takes 2 and the fixed entries 7, which leaves 11 for the
  // configuration at a line each.
  for (const item of items) console.log(`[jarn-runtime] │ ${item}`)
  console.log(`[jarn-runtime] └${'─'.repeat(77)}`)
}

/** Tells a developer on the console why this launch ends at once. */
export function warnOfRunningInstance({ application, envFile, logPath }: LaunchFacts): void {
  const rule = '═'.repeat(74)
  console.warn(
    [
      '',
      rule,
      '  JARN IS ALREADY RUNNING — THIS PROCESS IS EXITING NOW, NOTHING LAUNCHED',
      rule,
      `  this process : v${application.version}  ${describeProcessAge()}`,
      `  cwd          : ${process.cwd()}`,
      `  .env         : ${envFile.path ?? `NONE FOUND (searched ${envFile.searched.join(' , ')})`}`,
      '  the instance that IS running keeps whatever IT booted with — possibly older.',
      '',
      '  MAIN-PROCESS CHANGES DO NOT APPLY UNTIL THE RUNNING INSTANCE IS QUIT.',
      '  That is everything in src/main and src/preload, .env and every JARN_* switch.',
      '  Quit Jarn first (tray icon → Quit), then start it again. Renderer changes',
      '  DO hot-reload into the running app, so the UI can look fresh while main',
      '  is hours or days stale — that is the trap this message exists to break.',
      '',
      '  after restarting, confirm what main actually loaded:',
      `    grep jarn-runtime "${logPath}" | tail -20`,
      rule,
      '',
    ].join('\n'),
  )
}
