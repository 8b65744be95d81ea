// The frame page of the character beside the pointer: the user's pick, driven by state words.
import {
  COLOR_HEADS,
  DEFAULT_CHARACTER,
  isCharacterArt,
  NO_CHARACTER,
} from '../../shared/character/catalog.ts'
import { flatHeadMarkup } from '../shared/character/flat-head.ts'
import { createFigure, type Figure, RESTING_POSE } from './figure/figure.ts'
import { onHostMessages, postToHost } from './host.ts'
import { poseOfState } from './state-poses.ts'

function start(): void {
  /** Undefined until the host has named a pick, so that no other character flashes first. */
  let pick: string | null | undefined
  let word = 'idle'
  let playing = true
  let figure: Figure | undefined

  // Leaves the page with one character or none. A flat colour head has no `Figure`, so later
  // states and pauses pass it by. A new figure starts afresh and is therefore given the remembered
  // `playing` and `word`.
  function build(id: string | null): void {
    figure?.dispose()
    figure = undefined
    document.body.replaceChildren()
    if (id === NO_CHARACTER) return
    if (id && Object.hasOwn(COLOR_HEADS, id)) {
      document.body.innerHTML = flatHeadMarkup(COLOR_HEADS[id]!)
      return
    }
    figure = createFigure(document.body, isCharacterArt(id) ? id : DEFAULT_CHARACTER)
    figure.setPlaying(playing)
    figure.set(poseOfState(word) ?? RESTING_POSE)
  }

  onHostMessages({
    'jarn-rive-character'({ id }) {
      const next = typeof id === 'string' && id ? id : null
      // The first message passes even without an id, because `undefined` differs from `null`; the
      // default character is then drawn.
      if (next === pick) return
      pick = next
      try {
        build(next)
      } catch (error) {
        console.warn('[jarn-rive] the character could not be drawn:', error)
        postToHost({ type: 'jarn-rive-error' })
      }
    },
    'jarn-rive-state'({ state }) {
      const next = state === '' ? 'idle' : state
      // A repeated or unknown word gives no pose, and the character stays as it is.
      const pose = typeof next === 'string' && next !== word && poseOfState(next)
      if (!pose) return
      word = next
      figure?.set(pose)
      if (word === 'celebrating') figure?.play('celebrate')
      if (word === 'listening') figure?.play('hop')
    },
    'jarn-rive-animate'({ on }) {
      playing = Boolean(on)
      figure?.setPlaying(playing)
    },
  })
  // Comes after the handlers are in place, so that a message sent in answer finds them.
  postToHost({ type: 'jarn-rive-ready' })
}

start()
