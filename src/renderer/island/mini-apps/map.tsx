/*
 * Draws a place with its address, distance and travel time, and a button that opens it on a map.
 * The embed's own `url` comes first; without one, `mapAddressOf` builds an address from the
 * coordinates or the text.
 */
import { MapPin } from 'lucide-react'
import type { EmbedOf } from '../../../shared/answers/embeds/schemas.ts'
import { joined } from '../visuals/labels.ts'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

function mapAddressOf({ title, address, latitude, longitude }: EmbedOf<'map'>): string {
  const page = 'https://www.openstreetmap.org'
  // Compared with `undefined`, because 0 is a valid latitude and longitude. If either is missing,
  // the place is searched by its address, or else its title; `URLSearchParams` escapes characters
  // such as `&`.
  return latitude === undefined || longitude === undefined
    ? `${page}/search?${new URLSearchParams({ query: address ?? title })}`
    : `${page}/?mlat=${latitude}&mlon=${longitude}#map=16/${latitude}/${longitude}`
}

/** Loads no map tiles, so the place is sent to a map service only when the user opens it. */
export function MapMiniApp({ embed, actions }: MiniAppProps<'map'>) {
  const pin = (
    <span className={styles.artwork}>
      <MapPin size={20} aria-hidden="true" />
    </span>
  )
  return (
    <Head lead={pin} title={embed.title} lines={[embed.address, joined(embed.distance, embed.travelTime)]}>
      <OpenButton url={embed.url ?? mapAddressOf(embed)} actions={actions}>
        Open map
      </OpenButton>
    </Head>
  )
}
