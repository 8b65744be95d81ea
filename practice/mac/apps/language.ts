import type { PracticeApp } from './practice-app.ts'

/** The Mac is set to German, which its apps' names and private windows show. The rest stays English. */
export const isGerman = new URLSearchParams(location.search).get('language') === 'de'

/** What the Dock shows. */
export const dockNameOf = ({ name, germanName }: PracticeApp): string => (isGerman && germanName) || name

/** What the menu bar shows, and the system calls the running app. */
export const shownNameOf = (app: PracticeApp): string =>
  (isGerman && app.germanName) || app.ownName || app.name
