import { useCallback, useEffect, useRef } from 'react'
import { asPttTrigger, type PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { track } from '../../../shared/analytics/track.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { isWindowsTrigger } from '../../../shared/spoken-lines/key-names.ts'
import { useStage } from '../../script/stage-context.ts'
import { holdWatcher } from './hold-watcher.ts'

type Via = 'hold' | 'picked'

/** Returns a function that makes another key the push-to-talk key. It resolves to false if that did not happen. */
export function useAdoptPttTrigger(): (id: PttTrigger, via: Via) => Promise<boolean> {
  const { store } = useStage()
  const adopting = useRef<PttTrigger>(undefined)
  return useCallback(
    async (id, via) => {
      if (!isWindowsTrigger(id) || id === store.get().trigger || id === adopting.current) return false
      adopting.current = id
      const answer = await window.jarn.setShortcut(id).catch(() => null)
      adopting.current = undefined
      if (!answer?.ok || answer.trigger !== id) return false
      store.set({ trigger: id })
      if (id !== 'rctrl') track('setup_ptt_key_adopted', { trigger: id, via })
      return true
    },
    [store],
  )
}

/** On Windows, makes a candidate key that the user holds for a moment the push-to-talk key. */
export function usePttKeyAdoption(active: boolean): void {
  const { platform } = useStage()
  const adoptPttTrigger = useAdoptPttTrigger()
  const isOn = active && platform === 'win32'

  useEffect(() => {
    if (!isOn) return
    const { jarnOnboarding } = window
    const watcher = holdWatcher()
    const adoptHeld = (trigger: PttTrigger | undefined) => {
      if (trigger) void adoptPttTrigger(trigger, 'hold')
    }
    const readKey = (event: KeyboardEvent) => {
      // The page would open its menu or press the focused button.
      if (event.code === 'AltRight' || (event.code === 'Space' && event.ctrlKey)) event.preventDefault()
      adoptHeld(watcher.key(event.code, event.type === 'keydown', performance.now()))
    }
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('keydown', readKey, { signal })
    window.addEventListener('keyup', readKey, { signal })
    window.addEventListener('blur', watcher.reset, { signal })
    // The scouts also see keys that are held while another window has the focus.
    withoutWaiting(() => jarnOnboarding.pttScouts(true))
    const stopScouts = jarnOnboarding.onPttScout((event) => {
      if ('held' in event) adoptHeld(asPttTrigger(event.trigger))
    })
    return () => {
      listening.abort()
      stopScouts()
      withoutWaiting(() => jarnOnboarding.pttScouts(false))
    }
  }, [isOn, adoptPttTrigger])
}
