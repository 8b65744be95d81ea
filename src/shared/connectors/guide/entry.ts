/** What the user is told of a service. */
export interface ConnectorGuideEntry {
  id: string
  /** What the service is for. */
  blurb: string
  /** What Jarn reads there. */
  reads: string[]
  /** What Jarn can change there. */
  changes: string[]
  /** Asks to try. */
  tryAsks: string[]
}

const listed = (text: string) =>
  text
    .split(';')
    .map((each) => each.trim())
    .filter(Boolean)

/** Makes an entry of texts whose parts are separated by semicolons. */
export const guideEntry = (
  id: string,
  blurb: string,
  reads: string,
  changes: string,
  tryAsks: string,
): ConnectorGuideEntry => ({
  id,
  blurb,
  reads: listed(reads),
  changes: listed(changes),
  tryAsks: listed(tryAsks),
})
