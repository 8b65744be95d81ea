/*
 * Builds the media features from the platform and the other desktop services, and joins them into
 * one object. The media hold gets the players for the current system, the meeting detector and the
 * audio assertions, so a request to pause for voice passes through all of these parts. Channels
 * for the task pages are registered only when the lifecycle starts, and that is also when media
 * left over from an earlier run is recovered. Quitting and relaunching both release the hold.
 */
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import type { Apps } from '../apps/install.ts'
import { osascriptOnStdin } from '../guards/osascript.ts'
import type { Helper } from '../helper/install.ts'
import { runNativeBatch } from '../scripts/native-batch.ts'
import { runScriptTemplate, type TemplateRunResult } from '../scripts/templates.ts'
import type { Windows } from '../windows/install.ts'
import { createAudioAssertions } from './assertions.ts'
import { isBenchmarkLoopback } from './hold/benchmark-loopback.ts'
import { createMacPlayers } from './hold/mac-players.ts'
import { createMediaHold } from './hold/media-hold.ts'
import { createWindowsPlayers } from './hold/windows-players.ts'
import { createMeetingDetector } from './meetings/detector.ts'
import { readMeetingSignals } from './meetings/signals.ts'
import { createOutputState } from './output-state.ts'
import { createPlayerControl } from './player-control.ts'
import { createRunAx } from './run-ax.ts'

const fromTask = { callers: TASK_PAGES }

const OSA_TIMEOUT_MS = 4000

interface MediaDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
  helper: Helper
  windows: Windows
  apps: Apps
}

export type Media = ReturnType<typeof installMedia>

/** What other apps do with sound: the music players, which also pause while Jarn listens, the volume, and calls. */
export function installMedia({ platform, lifecycle, storage, helper, windows, apps }: MediaDeps) {
  const { application, messages, os } = platform
  const mac = os.name === 'darwin'
  const runAx = createRunAx(helper.runHelper)
  const output = createOutputState(runAx)
  const assertions = createAudioAssertions(os)

  /** Starts a process that finishes even if Jarn exits first. */
  function runDetached(tool: string | null, args: string[]): void {
    // The helper's path can be null, and then there is nothing to start.
    if (!tool) return
    // Detaching the process and ignoring its stdio leave no tie to this process that would end it
    // or block it when Jarn exits.
    const child = os.spawn(tool, args, { detached: true, stdio: 'ignore', windowsHide: true })
    // A failed spawn emits "error", which would be thrown as an uncaught exception without a
    // listener. With unref the child does not keep Jarn's event loop alive.
    child.on('error', () => {}).unref()
  }
  // The path is looked up on each call, not once at install.
  const runAxDetached = (...args: string[]) => runDetached(helper.axBinaryPath(), args)

  const meetings = createMeetingDetector({
    read: () => readMeetingSignals(helper.runHelper, application.processIds()),
    // Elsewhere than on macOS the list is empty, so a shared screen never counts as a reason to be
    // busy there.
    listWindows: async () => (mac ? (await windows.listWindows()).windows : []),
    notice: postIslandNotice,
  })
  const players = mac
    ? createMacPlayers({
        runningApps: async () => (await apps.runningAppsDetailed({ fresh: true })).map(({ name }) => name),
        // Blank output becomes null, so a script that printed nothing looks the same as one
        // without an answer.
        runOsa: async (script) => (await osascriptOnStdin(os, script, [], OSA_TIMEOUT_MS)).out.trim() || null,
        runOsaDetached: (script) => runDetached('/usr/bin/osascript', ['-e', script]),
      })
    : createWindowsPlayers(runAx, runAxDetached)
  // The release and recovery functions are taken out here, so the spread of hold below does not
  // expose them to users of Media. Only pausing asks axControlAllowed. Resuming does not, so
  // players that were paused before the permission was withdrawn can still be started again.
  const { releaseMediaHoldSync, recoverStrandedMedia, ...hold } = createMediaHold({
    store: storage.settings,
    players: { ...players, pausePlaying: async () => (axControlAllowed() ? players.pausePlaying() : []) },
    runAx,
    runAxDetached,
    // With announce false, this check neither shows the call notice nor marks it as shown, so a
    // later announcing check can still tell the user.
    readMeeting: () => meetings.inMeeting({ selfMicOpen: true, announce: false }),
    readBrowsersPlaying: assertions.readBrowsersPlaying,
    isBenchmarkLoopback: () => isBenchmarkLoopback(os),
    notice: postIslandNotice,
  })

  async function runTemplate(id: string, args?: object): Promise<TemplateRunResult> {
    // The permission is read on every run, so a change applies at once. A refusal comes back as a
    // result, not as an exception.
    if (!axControlAllowed()) return { ok: false, verified: false, error: 'privacy-gate' }
    return runScriptTemplate(id, args, {
      osascript: (script, argv) => osascriptOnStdin(os, script, argv),
      nativeBatch: (batch) => runNativeBatch(os, batch),
      env: { home: os.homeFolder },
    })
  }
  lifecycle.onStart('media', () => {
    const { settings, voice } = IPC_DOMAIN
    registerDomainOp(messages, voice, 'jarn:media:pauseForVoice', fromTask, () => hold.pauseMediaForVoice())
    registerDomainOp(messages, voice, 'jarn:media:holdForAnswer', fromTask, () => hold.holdMediaForAnswer())
    // The argument comes from a page, so anything but a literal true counts as not immediate.
    registerDomainOp(messages, voice, 'jarn:media:resumeAfterVoice', fromTask, (_event, immediate) =>
      hold.resumeMediaAfterVoice({ immediate: immediate === true }),
    )
    registerDomainOp(messages, voice, 'jarn:audio:outputState', fromTask, output.readOutputState)
    registerDomainOp(messages, settings, 'jarn:busy:quiet', fromTask, () => meetings.busy())
    // Recovery is not awaited, so it does not delay the start.
    void recoverStrandedMedia()
  })
  // Both phases need the release, or a relaunch could leave the user's players paused.
  for (const phase of ['before-quit', 'relaunch'] as const)
    lifecycle.onCleanUp(phase, 'media', releaseMediaHoldSync)

  return {
    ...hold,
    ...output,
    ...meetings,
    ...createPlayerControl({ ...hold, runTemplate }),
    runTemplate,
    // The process ids are collected on each call, because Jarn's set of processes changes while it
    // runs.
    otherAppPlayingAudio: (options?: { fresh?: boolean }) =>
      assertions.otherAppPlayingAudio(new Set(application.processIds()), options),
  }
}
