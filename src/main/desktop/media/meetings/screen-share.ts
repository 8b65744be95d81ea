/** An indicator's title is short. A longer one belongs to a page that only mentions sharing. */
const SHARE_TITLE_MAX = 100

/** A window counts when its app and its title match the same row. */
const INDICATORS: [app: RegExp, title: RegExp][] = [
  [/^/, /\bis sharing (your screen|a window|a tab)\.?$/i],
  [/^/, /^you(['’]re| are) (screen )?sharing\b/i],
  [/^zoom/i, /^zoom shar(e|ing) (toolbar|statusbar)/i],
  [/teams/i, /^(screen )?sharing (control bar|toolbar)/i],
  [/^firefox/i, /sharing indicator$/i],
]

/** The apps that show an indicator that the screen is being shared. */
export function screenShareApps(windows: readonly { app: string; title: string }[]): string[] {
  const sharing = windows.filter(
    ({ app, title }) =>
      title.trim().length <= SHARE_TITLE_MAX &&
      INDICATORS.some(([isApp, isTitle]) => isApp.test(app.trim()) && isTitle.test(title.trim())),
  )
  return [...new Set(sharing.map(({ app }) => app.trim() || '?'))]
}
