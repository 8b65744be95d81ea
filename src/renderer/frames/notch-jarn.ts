// The frame page of the character in the island, driven property by property.
import { DEFAULT_CHARACTER } from '../../shared/character/catalog.ts'
import { isReaction } from '../shared/character/messages.ts'
import { createFigure } from './figure/figure.ts'
import { answerPings, onHostMessages } from './host.ts'
import { readNotchProperties } from './notch-properties.ts'

/**
 * The character is fixed here, so messages from the host change only its state and never who is
 * shown.
 */
const figure = createFigure(document.body, DEFAULT_CHARACTER)

onHostMessages({
  'jarn-notch-set': (message) => figure.set(readNotchProperties(message)),
  'jarn-notch-play'({ name }) {
    // The name arrives as untyped message data, so only one that isReaction accepts reaches the
    // figure, and another is dropped.
    if (isReaction(name)) figure.play(name)
  },
  'jarn-notch-hop': () => figure.play('hop'),
  'jarn-pose-animate': ({ on }) => figure.setPlaying(Boolean(on)),
  'jarn-pose-ping': answerPings('jarn_notch_character', () => figure.svg.isConnected),
})
