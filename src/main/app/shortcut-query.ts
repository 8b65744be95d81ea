/*
 * Answers a page's question about the push-to-talk trigger and the character hotkey. Each query
 * reads the current state through the functions in the dependencies, so nothing about the keys is
 * cached here. The one thing remembered between queries is whether a dead monitor was already
 * reported. A query can thus have a side effect: it may send an error report before it returns its
 * answer.
 */
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import { reportError } from '../logging/error-reports.ts'
import { type CharacterKeys, HOTKEY } from './character-keys.ts'

/** The push-to-talk triggers, supplied by the voice area. */
export interface PttTriggers {
  /** The one that the user chose. */
  getPttTrigger(): string
  /** The one that the monitor has confirmed. */
  getArmedTrigger(): string | undefined
  labelOf(trigger: string): string
  /** The trigger's name in reports. */
  tokenOf(trigger: string): string
  defaultTrigger: string
}

export interface ShortcutQueryDeps {
  platform: Pick<Platform, 'application' | 'messages'>
  triggers: PttTriggers
  /**
   * Passed as a function, so that a hotkey registered after start-up shows in the next reply.
   */
  characterHotkeyRegistered: CharacterKeys['characterHotkeyRegistered']
  pttMonitorAlive(): boolean
  getPttHealth(): PttHealth
  fnEverObserved(): boolean
  /**
   * Decides from the health, the milliseconds since registration and whether a report was already
   * sent.
   */
  shouldReportDeadShortcut(health: PttHealth, sinceStartMs: number, reported: boolean): boolean
}

/** Tells pages which keys Jarn listens to. */
export function registerShortcutQuery(deps: ShortcutQueryDeps): void {
  const { application, messages } = deps.platform
  const { triggers } = deps
  // Taken from the monotonic clock, so a change of the system time can't distort the elapsed
  // milliseconds.
  const startedAt = performance.now()
  // Lives as long as this registration and is never set back, even if the monitor recovers and
  // dies again.
  let deadReported = false

  registerDomainOp(messages, IPC_DOMAIN.ptt, 'jarn:shortcut:get', { callers: USER_PAGES }, () => {
    const active = deps.pttMonitorAlive()
    const health = deps.getPttHealth()
    const trigger = triggers.getPttTrigger()
    const armedTrigger = triggers.getArmedTrigger() ?? null
    // The flag goes in as an argument and is set here only after a yes, so a no leaves a later
    // query free to report.
    if (deps.shouldReportDeadShortcut(health, performance.now() - startedAt, deadReported)) {
      deadReported = true
      console.warn(
        '[jarn-desktop] shortcut:get — push-to-talk monitor is not running right now (reason=dead).',
      )
      reportError('push-to-talk monitor is not listening — the voice trigger is dead', {
        where: 'ptt.monitor.not_listening',
        data: {
          accelerator: triggers.tokenOf(trigger),
          packaged: application.packaged,
          reason: health.reason,
        },
      })
    } else if (!active) {
      // Also reached on later queries once a dead monitor has been reported, if the rule then
      // declines; they log and send nothing.
      console.log(
        `[jarn-desktop] shortcut:get — push-to-talk unavailable (reason=${health.reason}); current health notice applies.`,
      )
    }
    // The label prefers the confirmed trigger, while isDefault judges the chosen one. With fn
    // chosen as the default and ctrl armed, the page gets the label of ctrl together with
    // isDefault true.
    return {
      trigger,
      armedTrigger,
      accelerator: triggers.labelOf(armedTrigger ?? trigger),
      isDefault: trigger === triggers.defaultTrigger,
      active,
      fnObserved: deps.fnEverObserved(),
      characterHotkey: { accelerator: HOTKEY, registered: deps.characterHotkeyRegistered() },
    }
  })
}
