import { readPrivacyGate } from '../../../storage/privacy-gate.ts'
import { canonicalBrowserApp } from '../../focus/browsers.ts'

/** A shorter name is looked for as a word, because it may be part of others. */
const LONG_NAME = 6

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** "fjordbank" for "online.fjordbank.example". */
function nameOf(place: string): string {
  const labels = place.includes('.') ? place.split('.').slice(0, -1) : [place]
  return labels.reduce((longest, label) => (label.length > longest.length ? label : longest), '')
}

function titleNames(title: string, place: string): boolean {
  const name = lettersOf(nameOf(place))
  if (name.length >= LONG_NAME) return lettersOf(title).includes(name)
  return title.split(/[^\p{L}\p{N}]+/u).some((word) => word.toLowerCase() === name)
}

const hostOf = (url: string) => URL.parse(/^[\w+-]+:/.test(url) ? url : `https://${url}`)?.hostname ?? ''

/**
 * Whether the user has told Jarn not to look at this site or app. Without an address, the title of a browser's window
 * decides, so the window of another site that names this one is hidden too.
 */
export function isHiddenPlace({
  app = '',
  window = '',
  url = '',
}: {
  app?: string
  window?: string
  url?: string
}): boolean {
  const places = readPrivacyGate().hiddenPlaces ?? []
  if (places.length === 0) return false
  if (places.includes(app.trim().toLowerCase())) return true
  const host = url && hostOf(url)
  return places.some((place) =>
    host && place.includes('.')
      ? `.${host}`.endsWith(`.${place}`)
      : canonicalBrowserApp(app) !== '' && titleNames(window, place),
  )
}
