/*
 * Offers the characters as a group of radio tiles. A tile shows a still picture, or a flat head in
 * the accent color as long as no still exists; the selected one is replaced by a live frame once
 * that has loaded. Missing stills are made one at a time in a hidden frame and kept in the page
 * data, which outlives this section. The selection follows the main process, so a change made
 * elsewhere shows up here too.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { DEFAULT_CHARACTER, NO_CHARACTER } from '../../../../../shared/character/catalog.ts'
import { ANIMATED_ARTS, CHARACTERS, type CharacterChoice } from '../../../../shared/character/characters.ts'
import { flatHeadMarkup } from '../../../../shared/character/flat-head.ts'
import { pickCharacter } from '../../../../shared/character/pick-character.ts'
import { type CharacterSnap, useCharacterSnaps } from '../../../../shared/character/stills.ts'
import { Radio, RadioGroup } from '../../../../ui/kit/choices/radio-group.tsx'
import type { PanelPageProps } from '../../../panel/dashboard-pages.tsx'
import { usePageData } from '../../page-data.ts'
import styles from './character.module.css'

const CHAR_FACE_PX = 40
/** Where a character usually stands in its frame. */
const USUAL_BOX = { cx: 0.5, cy: 0.5, size: 0.9 }

/**
 * Encoding keeps a "?" or "&" in the art from breaking the query. The hidden frame appends
 * "&snap=1", which relies on a query being there already.
 */
const previewAddress = (art: string) => `./frames/preview.html?src=${encodeURIComponent(art)}`

/** Scales and shifts a preview frame, so that the character stands where and as large as in its still. */
function liveFrameStyle(face: number, still: CharacterSnap | undefined): CSSProperties {
  // The box is given in fractions of the frame: the center of the character and the share of the
  // edge it fills.
  const { cx, cy, size } = still?.box ?? USUAL_BOX
  // Enlarges the frame until the character fills the face, then shifts its center to the middle.
  // With a face of 40 and a box of cx 0.5, cy 0.6 and size 0.5, the edge is 80, left is 20 - 40 =
  // -20 and top is 20 - 48 = -28.
  const edge = face / size
  return { width: edge, height: edge, left: face / 2 - cx * edge, top: face / 2 - cy * edge }
}

/**
 * The markup has to be encoded, since a raw "#" as in a hex color would end the data address
 * early.
 */
const Head = ({ color }: { color: string }) => (
  <img src={`data:image/svg+xml,${encodeURIComponent(flatHeadMarkup(color))}`} alt="" draggable={false} />
)

interface LiveFaceProps {
  name: string
  art: string
  still: CharacterSnap | undefined
  children: ReactNode
}

interface FaceProps {
  choice: CharacterChoice
  isSelected: boolean
  still: CharacterSnap | undefined
}

/** Shows the still picture until the frame has drawn the moving one. */
function LiveFace({ name, art, still, children }: LiveFaceProps) {
  // Nothing sets this back to false. Deselecting the character unmounts the component, so the next
  // selection starts with the still again.
  const [isLoaded, setIsLoaded] = useState(false)
  return (
    <>
      {!isLoaded && children}
      <iframe
        title={`${name} preview`}
        src={previewAddress(art)}
        inert
        style={liveFrameStyle(CHAR_FACE_PX, still)}
        onLoad={() => setIsLoaded(true)}
      />
    </>
  )
}

/** Only the selected character moves: each live preview costs its own drawing. */
function Face({ choice: { id, name, art, accent = '' }, isSelected, still }: FaceProps) {
  if (id === NO_CHARACTER) return <span className={styles.none}>✕</span>
  const picture = art && still ? <img src={still.url} alt="" draggable={false} /> : <Head color={accent} />
  // A selected character whose still is not ready yet shows its flat head until the frame loads,
  // and the frame is placed by the usual box.
  if (!art || !isSelected) return picture
  return (
    <LiveFace name={name} art={art} still={still}>
      {picture}
    </LiveFace>
  )
}

export function CharacterSection({ save }: Pick<PanelPageProps, 'save'>) {
  const { stills } = usePageData()
  const [selected, setSelected] = useState('')
  const hiddenFrame = useRef<HTMLIFrameElement>(null)
  // While an art is pending, the hidden frame at the end of the group loads it. Its key is the
  // art, so each one gets a fresh frame instead of reusing the last.
  const pendingArt = useCharacterSnaps(ANIMATED_ARTS, stills, hiddenFrame)

  useEffect(() => {
    // If the stored choice cannot be read, the default character is shown as selected; this does
    // not save it.
    window.jarn.getCharacter().then(setSelected, () => setSelected(DEFAULT_CHARACTER))
    return window.jarn.onCharacterChanged(setSelected)
  }, [])

  function pick(id: string): void {
    setSelected(id)
    // Here selected is still the previous id, although the setter has run: the new value arrives
    // with the next render.
    pickCharacter(id, 'settings', { prev: selected, save })
  }
  return (
    <RadioGroup
      className={styles.tiles}
      aria-label="Character"
      value={selected}
      onValueChange={(id) => id && pick(id)}
    >
      {CHARACTERS.map((choice) => (
        <Radio key={choice.id} value={choice.id} className={styles.tile}>
          <span className={styles.face} style={{ width: CHAR_FACE_PX, height: CHAR_FACE_PX }}>
            <Face
              choice={choice}
              isSelected={choice.id === selected}
              still={choice.art && stills.get(choice.art)}
            />
          </span>
          {choice.name}
        </Radio>
      ))}
      {pendingArt && (
        // biome-ignore lint/a11y/useIframeTitle: nobody sees or reaches this frame
        <iframe
          key={pendingArt}
          ref={hiddenFrame}
          className={styles.hidden}
          title=""
          aria-hidden="true"
          tabIndex={-1}
          src={`${previewAddress(pendingArt)}&snap=1`}
        />
      )}
    </RadioGroup>
  )
}
