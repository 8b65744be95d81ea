/*
 * Provides the marks for the Mac's own apps. `macApp` pairs an app's name with a drawn tile and
 * shows the tile for as long as `useAppIcon` gives no icon. The drawings share the 24-unit grid of
 * `Tile`, which clips whatever reaches past its rounded corners.
 */
import type { ComponentType } from 'react'
import { useAppIcon } from '../app-icon.ts'
import { Tile } from './tile.tsx'

/** Returns a mark that shows the app's real icon once it is known, and a drawn likeness otherwise. */
export function macApp(appName: string, Fallback: ComponentType) {
  // The hook runs in the returned component, not in `macApp`, which can therefore be called at
  // module level. Calling it during a render would make a new component type each time.
  return function MacAppMark() {
    const icon = useAppIcon(appName)
    if (!icon) return <Fallback />
    return <img className="notch-conn-mark notch-conn-mark--app" src={icon} alt="" draggable={false} />
  }
}

export function CalendarIcon() {
  const today = new Date()
  // "Mon Dec 28 2026". The first use of `toLocaleDateString` takes the page tens of milliseconds.
  const weekday = today.toDateString().slice(0, 3)
  // `toDateString` gives English names whatever the locale, in local time: on 28 December 2026 the
  // tile reads "Mon" above "28".
  return (
    <Tile fill="#fff" edge>
      <text x="12" y="8.6" fill="#f43b30" fontSize="4.6" fontWeight="600" textAnchor="middle">
        {weekday}
      </text>
      <text x="12" y="18.6" fill="#1c1c1e" fontSize="10.5" textAnchor="middle">
        {today.getDate()}
      </text>
    </Tile>
  )
}

export const ContactsIcon = () => (
  <Tile fill="#d9cdb8">
    <circle cx="12" cy="10" r="3.2" fill="#8c7f69" />
    <path d="M5.8 19a6.2 4.8 0 0 1 12.4 0Z" fill="#8c7f69" />
  </Tile>
)

/**
 * The yellow band starts at 2, outside the tile's edge at 2.4, and gets its rounded top corners
 * from the clip.
 */
export const NotesIcon = () => (
  <Tile fill="#fff" edge>
    <path d="M2 2h20v5.6H2Z" fill="#ffd02e" />
    <path d="M5 11.4h14M5 14.6h14M5 17.8h14" stroke="#c9c9ce" strokeWidth="0.6" />
  </Tile>
)

export const MessagesIcon = () => (
  <Tile fill="#34c759">
    <ellipse cx="12" cy="11.6" rx="6.4" ry="5.2" fill="#fff" />
    <path d="M8.4 15 7 18.2l4.4-1.8Z" fill="#fff" />
  </Tile>
)

export const MailIcon = () => (
  <Tile fill="#1a8cff">
    <rect x="5.4" y="7.6" width="13.2" height="8.8" rx="1.2" fill="#fff" />
    <path d="m5.8 8 6.2 5.2L18.2 8" fill="none" stroke="#1a8cff" strokeWidth="0.7" />
  </Tile>
)

export const MusicIcon = () => (
  <Tile fill="#fa2d48">
    <path d="M10 16V8.2l6-1.3v7.8" fill="none" stroke="#fff" strokeWidth="1.3" strokeLinejoin="round" />
    <circle cx="8.7" cy="16.2" r="1.9" fill="#fff" />
    <circle cx="14.7" cy="14.9" r="1.9" fill="#fff" />
  </Tile>
)

/**
 * Both roads run past the tile's edge so that the clip ends them flush with it.
 */
export const MapsIcon = () => (
  <Tile fill="#8fdc7c">
    <path d="m2 9 20 12" stroke="#fff" strokeWidth="3" />
    <path d="M8 22V2" stroke="#1a8cff" strokeWidth="2" />
    <path d="M15.5 13.5 13.4 9a2.4 2.4 0 1 1 4.2 0Z" fill="#f43b30" />
  </Tile>
)

/**
 * The pale half lies over the blue ground, and its curved left edge draws the profile of the face.
 */
export const FinderIcon = () => (
  <Tile fill="#2aa2f7">
    <path d="M13 2c-1.5 3-2.2 7-2.2 11h2.2c-.2 3 0 6 .8 9H22V2Z" fill="#e8f1f8" />
    <path
      d="M7.6 8v2m8.8-2v2M6.4 15c3.2 2.8 8 2.8 11.2 0"
      fill="none"
      stroke="#1c2733"
      strokeWidth="0.9"
      strokeLinecap="round"
    />
  </Tile>
)
