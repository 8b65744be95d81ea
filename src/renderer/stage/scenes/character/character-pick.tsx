/*
 * Shows the animated characters and a "none" tile, and applies a pick as soon as it is made: it is
 * saved, put in the stage store and marked as picked. Continue marks the choice again, reports the
 * step and moves on. Local `selected` drives the tiles, while refs hold what must outlast renders
 * without causing one: the pick at opening and the guard against confirming twice.
 */
import { useRef, useState } from 'react'
import { DEFAULT_CHARACTER, NO_CHARACTER } from '../../../../shared/character/catalog.ts'
import { track } from '../../../shared/analytics/track.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { CHARACTERS } from '../../../shared/character/characters.ts'
import { pickCharacter } from '../../../shared/character/pick-character.ts'
import { createPageChoices } from '../../../shared/user-settings/page-choices.ts'
import { Radio, RadioGroup } from '../../../ui/kit/choices/radio-group.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { SceneCard } from '../scene-card.tsx'
import styles from './character-pick.module.css'

const ANIMATED = CHARACTERS.filter(({ art }) => art)

/**
 * A stored character without `art` has no tile here, so it falls back to the default and one tile
 * can be shown as selected.
 */
const initialPick = (character: string) =>
  character === NO_CHARACTER || ANIMATED.some(({ id }) => id === character) ? character : DEFAULT_CHARACTER

/** The user picks the character that follows their pointer, or none. Each pick works at once. */
export function CharacterPick() {
  const { store, setInteractive, setCursorHidden, visible, fly, next } = useStage()
  const [selected, setSelected] = useState(() => initialPick(store.get().character))
  const [choices] = useState(() => createPageChoices(window))
  // Keeps the values of the first render. Picking another character and then the first one again
  // therefore reports `changed: false`.
  const opened = useRef({ pick: selected, at: Date.now() })
  const isConfirmed = useRef(false)

  useScript(async ({ say }) => {
    setInteractive(true)
    setCursorHidden(false)
    fly(null)
    await say('c6-character')
  })

  function pick(id: string): void {
    // Compares with the pick before this one. Going from none to a character brings it back on
    // stage; swapping two characters skips that.
    const comesBack = selected === NO_CHARACTER && id !== NO_CHARACTER
    pickCharacter(id, 'setup', { prev: selected, save: choices.saveUserSettings })
    store.set({ character: id })
    setSelected(id)
    withoutWaiting(() => window.jarnStage.markCharacterPicked())
    if (!comesBack) return
    visible(true)
    fly(null)
  }

  async function confirm(): Promise<void> {
    // A ref changes at once, so a second click during the await below can't call `next` twice.
    if (isConfirmed.current) return
    isConfirmed.current = true
    // Covers a user who keeps the preselected tile and never calls `pick`. A failure is swallowed
    // so that setup still goes on.
    await window.jarnStage.markCharacterPicked().catch(() => {})
    track('setup_character_step_done', {
      character: selected,
      changed: selected !== opened.current.pick,
      ms: Date.now() - opened.current.at,
    })
    next()
  }

  return (
    <SceneCard title="Pick your Jarn" dark>
      <RadioGroup
        aria-label="Character"
        className={styles.tiles}
        value={selected}
        onValueChange={(id) => id && pick(id)}
      >
        {ANIMATED.map(({ id, name, art = '' }) => (
          <Radio key={id} value={id} className={styles.tile}>
            <iframe
              title={`${name} preview`}
              inert
              src={`./frames/preview.html?src=${encodeURIComponent(art)}`}
            />
            {name}
          </Radio>
        ))}
        <Radio value={NO_CHARACTER} className={styles.tile}>
          <span className={styles.none} aria-hidden="true">
            ✕
          </span>
          No Jarn
        </Radio>
      </RadioGroup>
      <StageButton autoFocus onClick={confirm}>
        Continue
      </StageButton>
    </SceneCard>
  )
}
