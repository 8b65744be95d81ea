/*
 * Compares the boxes of followed hosts on each tick of the glass engine and sends the measure
 * event to those that moved. A call to `follow` starts the loop, which ends by itself once all
 * hosts rest, so a later movement needs another call.
 */
import { useEffect, useState } from 'react'
import type { Release } from '../../kit/kernel/events.ts'
import { type GlassEngine, getGlassEngine } from '../engine/engine.ts'

/** Sent to a host whose glass has to be measured again. */
export const MEASURE_EVENT = 'glass-measure'

const STILL_AFTER_S = 0.25

function createFollower() {
  const places = new Map<HTMLElement, string>()
  let still = 0
  let running: GlassEngine | undefined
  let release: Release | undefined

  function check(dt: number): boolean {
    still += dt
    for (const [host, place] of places) {
      // Deleting from a Map during its iteration doesn't skip the entries that follow.
      if (!host.isConnected) {
        places.delete(host)
        continue
      }
      const { left, top, width, height } = host.getBoundingClientRect()
      const now = [left, top, width, height].map((each) => each.toFixed(2)).join('|')
      if (now === place) continue
      places.set(host, now)
      // One moving host keeps the checks going for all of them.
      still = 0
      host.dispatchEvent(new Event(MEASURE_EVENT))
    }
    if (still < STILL_AFTER_S) return true
    // Without this, the next `follow` would take the loop for running and not start it.
    running = undefined
    return false
  }

  return {
    follow(host?: HTMLElement) {
      // The empty place equals no measured one, so a new host gets an event at its first check.
      if (host && !places.has(host)) places.set(host, '')
      still = 0
      const engine = getGlassEngine()
      if (!engine || engine === running) return
      running = engine
      release = engine.drive(check)
    },
    stop() {
      release?.()
      running = undefined
    },
  }
}

/** Returns a function that keeps the glass of a host in place while something else moves the host. */
export function useFollow(): (host?: HTMLElement) => void {
  const [follower] = useState(createFollower)
  useEffect(() => follower.stop, [follower])
  return follower.follow
}
