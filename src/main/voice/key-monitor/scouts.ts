/*
 * Runs one helper process per candidate trigger and turns its output lines into events for the
 * setup screen. A sync compares the wanted triggers with the map of running children, stops the
 * surplus and starts what is absent. The map also decides whose output counts: a child that is no
 * longer its trigger's entry is ignored. The line reader keeps no data of its own, so its caller
 * supplies the press state and the clock.
 */
import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { PttScoutEvent } from '../../../shared/ipc/ptt.ts'
import { type PttTrigger, WIN_PTT_TRIGGERS } from '../../../shared/voice/ptt-trigger.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import { signalChild } from '../../desktop/helper/signal-child.ts'
import { readLines } from '../read-lines.ts'
import { fieldOf } from './protocol.ts'

const SCOUT_HOLD_MS = 600

interface ScoutDeps {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  helper: Pick<Helper, 'axBinaryPath' | 'trackHelperChild' | 'helperShutdownBegun'>
}

type Send = (event: PttScoutEvent) => void

/** A single key is lit by its "mods" lines, the chord by its presses. */
export function readScoutLine(
  trigger: PttTrigger,
  line: string,
  state: { downAt?: number },
  now: number,
): PttScoutEvent[] {
  const isChord = trigger === 'ctrl-space'
  const light = (lit: boolean): PttScoutEvent[] => (isChord ? [{ trigger, lit }] : [])
  if (line === 'down') {
    state.downAt = now
    return light(true)
  }
  if (line === 'up' || line === 'cancel') {
    // A missing "down" makes the duration 0, so a stray "up" is no hold. With "down" at 0 and "up"
    // at 1000 the duration passes 600 and the hold counts; "cancel" never gives one.
    const held = line === 'up' && now - (state.downAt ?? now) >= SCOUT_HOLD_MS
    state.downAt = undefined
    return held ? [...light(false), { trigger, held }] : light(false)
  }
  // For the chord and for lines of other kinds this is false, which matches neither digit below
  // and yields no event.
  const value = !isChord && line.startsWith('mods ') && fieldOf(line, trigger === 'rctrl' ? 'ctrl' : 'key')
  return value === '0' || value === '1' ? [{ trigger, lit: value === '1' }] : []
}

/** During setup on Windows, watches the other candidate triggers, so that the user can choose one by holding it. */
export function createScouts({ os, helper }: ScoutDeps) {
  const scouts = new Map<PttTrigger, ChildProcess>()
  let sender: Send | undefined

  function start(trigger: PttTrigger): void {
    // A failed start leaves no entry in the map, so the next sync tries this trigger again.
    const path = helper.axBinaryPath()
    if (!path) return
    let child: ChildProcess
    try {
      const args = ['ptt-monitor', `--trigger=${trigger}`]
      child = os.spawn(path, args, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true })
    } catch {
      return
    }
    scouts.set(trigger, helper.trackHelperChild(child, 'ptt-scout'))
    const state = {}
    // Without this check, the late exit of a stopped child could delete the entry of its
    // successor. It needs trackHelperChild to return the same object that was spawned.
    const isCurrent = () => scouts.get(trigger) === child
    readLines(child.stdout, (line) => {
      if (!isCurrent()) return
      for (const event of readScoutLine(trigger, line, state, Date.now())) {
        if ('held' in event) console.log(`[jarn-desktop] ptt: a scout saw a real hold of ${trigger}`)
        sender?.(event)
      }
    })
    for (const event of ['exit', 'error']) child.on(event, () => isCurrent() && scouts.delete(trigger))
  }

  /** Without `send`, all scouts stop. */
  function syncPttScouts(send?: Send, armed?: PttTrigger): void {
    const on = send !== undefined && os.name === 'win32' && !helper.helperShutdownBegun()
    const wanted: PttTrigger[] = on ? WIN_PTT_TRIGGERS.filter((trigger) => trigger !== armed) : []
    const wereOn = scouts.size > 0
    for (const [trigger, child] of scouts) {
      if (wanted.includes(trigger)) continue
      // The entry goes before the signal, so that lines and the exit which follow are already
      // ignored.
      scouts.delete(trigger)
      signalChild(child, 'SIGTERM')
      sender?.({ trigger, lit: false })
    }
    // Replaced after the loop, because the stopped scouts' keys must still be unlit through the
    // previous sender.
    sender = on ? send : undefined
    for (const trigger of wanted) if (!scouts.has(trigger)) start(trigger)
    // Logs when scouts go from none to some or back, and not when a sync merely swaps triggers.
    if (wereOn === scouts.size > 0) return
    console.log(`[jarn-desktop] ptt: key scouts ${wereOn ? 'off' : `on (${[...scouts.keys()].join(', ')})`}`)
  }

  return {
    syncPttScouts,
    /** Keeps running scouts on the triggers other than this one. */
    followTrigger: (armed: PttTrigger) => syncPttScouts(sender, armed),
    stopPttScouts: () => syncPttScouts(),
  }
}
