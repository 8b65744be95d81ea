/*
 * Teaches the talk keys and moves on when `useHeldKeys` reports a completed hold or the user
 * skips. The same held state lights the drawn keys and drives the notch, while a script speaks the
 * instructions and then allows the skip button.
 */
import { useEffect, useState } from 'react'
import { NudgeButton } from '../../controls/nudge-button.tsx'
import { MiniKeyboard } from '../../push-to-talk/adoption/mini-keyboard.tsx'
import { usePttKeyAdoption } from '../../push-to-talk/adoption/use-key-adoption.ts'
import { talkCombo } from '../../push-to-talk/keys/combos.ts'
import { KeyPair } from '../../push-to-talk/keys/key-pair.tsx'
import { useHeldKeys } from '../../push-to-talk/keys/use-held-keys.ts'
import { useNotchListening } from '../../push-to-talk/keys/use-notch-listening.ts'
import { useScript } from '../../script/script.ts'
import { useStage, useStageNow } from '../../script/stage-context.ts'
import styles from './keys.module.css'

const SKIP_AFTER_MS = 10_000

/** The user holds the keys to talk for the first time. */
export function KeysScene() {
  const { platform, store, setInteractive, fly, say, onHold, next } = useStage()
  const combo = talkCombo(useStageNow().trigger)
  const [isTaught, setIsTaught] = useState(false)
  const held = useHeldKeys(combo, true, () => {
    // Set only on a real hold; the skip button leaves it untouched.
    store.set({ hasUsedKeys: true })
    next()
  })
  usePttKeyAdoption(true)
  // The empty phrase has no words to spell, so the notch shows just the listening state and a
  // moving level.
  useNotchListening(held, '')

  useScript(async ({ say }) => {
    setInteractive(true)
    fly(null)
    if (store.get().hasFinishedCard) await say('b6-ready')
    await say('b3-keys')
    setIsTaught(true)
  })
  // A hold that was no turn gets a spoken hint, and the scene stays.
  useEffect(() => onHold((event) => event === 'short' && void say('b3-try')), [onHold, say])

  return (
    <div className={styles.scene}>
      <KeyPair combo={combo} held={held} size={240} />
      {platform === 'win32' && <MiniKeyboard armedHeld={held[0]} />}
      {isTaught && (
        <NudgeButton after={SKIP_AFTER_MS} label="Skip for now" onClick={() => next({ skipped: true })} />
      )}
    </div>
  )
}
