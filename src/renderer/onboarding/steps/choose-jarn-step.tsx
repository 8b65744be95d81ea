/*
 * Lets the user pick a character from tiles, or none. The saved choice is read once on mount, and
 * `picked` holds the default until it arrives. A click hands the previous id and the save function
 * to `pickCharacter` and then moves `picked`. Once the user has clicked, a late answer no longer
 * overrides the click.
 */
import { useEffect, useRef, useState } from 'react'
import { DEFAULT_CHARACTER, NO_CHARACTER } from '../../../shared/character/catalog.ts'
import { CHARACTERS, type CharacterChoice } from '../../shared/character/characters.ts'
import { flatHeadMarkup } from '../../shared/character/flat-head.ts'
import { pickCharacter } from '../../shared/character/pick-character.ts'
import { createPageChoices } from '../../shared/user-settings/page-choices.ts'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { Preview } from '../preview.tsx'
import styles from './choose-jarn-step.module.css'

const PLAIN_ACCENT = '#a9c8ff'

function Face({ choice: { id, name, art, accent = PLAIN_ACCENT } }: { choice: CharacterChoice }) {
  // Art wins over the id. A choice with neither art nor the id for no character gets a flat head
  // in its accent.
  if (art) return <Preview art={art} title={`${name} preview`} className={styles.face} />
  if (id === NO_CHARACTER) return <span className={styles.none}>✕</span>
  // Encoded, because a raw `#`, as in a hex colour, would end the content of the data URL.
  const head = `data:image/svg+xml,${encodeURIComponent(flatHeadMarkup(accent))}`
  return <img className={styles.face} src={head} alt="" draggable={false} />
}

/** Each pick works at once. */
export function ChooseJarnStep() {
  const [picked, setPicked] = useState<string>(DEFAULT_CHARACTER)
  const [choices] = useState(() => createPageChoices(window))
  const hasPicked = useRef(false)

  useEffect(() => {
    let isHere = true
    window.jarn.getCharacter().then(
      (saved) => isHere && !hasPicked.current && saved && setPicked(saved),
      () => {},
    )
    return () => {
      isHere = false
    }
  }, [])

  function pick(id: string): void {
    // A ref, since the effect's callback would go on seeing the state of the first render.
    hasPicked.current = true
    pickCharacter(id, 'onboarding', { prev: picked, save: choices.saveUserSettings })
    setPicked(id)
  }
  return (
    <section className={styles.choose}>
      <h1>Choose Jarn</h1>
      <div className={styles.tiles}>
        {CHARACTERS.map((choice) => {
          const label = choice.id === NO_CHARACTER ? 'No Jarn' : choice.name
          return (
            <BareButton
              key={choice.id}
              className={styles.tile}
              title={label}
              aria-label={label}
              aria-pressed={choice.id === picked}
              onClick={() => pick(choice.id)}
            >
              <Face choice={choice} />
              {label}
            </BareButton>
          )
        })}
      </div>
    </section>
  )
}
