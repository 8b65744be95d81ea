// Shows the character named by "char" in the state named by "state", for a page that illustrates work.
import { isCharacterArt } from '../../shared/character/catalog.ts'
import { createFigure } from './figure/figure.ts'
import { answerPings, onHostMessages } from './host.ts'
import { readNotchProperties } from './notch-properties.ts'
import { poseOfState } from './state-poses.ts'

const query = new URLSearchParams(location.search)
const char = query.get('char') ?? ''
const figure = isCharacterArt(char) ? createFigure(document.body, char) : undefined
figure?.set(poseOfState(query.get('state') ?? '') ?? {})

onHostMessages({
  'jarn-notch-set': (message) => figure?.set(readNotchProperties(message)),
  'jarn-pose-animate': ({ on }) => figure?.setPlaying(Boolean(on)),
  'jarn-pose-ping': answerPings(char, () => figure !== undefined),
})
