/*
 * Starts the welcome video with what the page's fragment says.
 */
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { cuesFromHash, holdFromHash, srcFromHash } from './address.ts'
import { playWelcome } from './player.ts'

initSentryRenderer('onboarding')

/**
 * This is read once, up front, because each report overwrites the fragment.
 */
const { hash, href } = location
playWelcome(document, {
  src: srcFromHash(hash, href),
  cues: cuesFromHash(hash),
  holdMs: holdFromHash(hash),
  // The main process follows the fragment.
  report: (text) => location.replace(`#${text}`),
})
