/** The sites' https names. Each is a registrable domain of its own, so Chromium gives each site its own process. */
export const PUBLIC_NAMES: Record<string, string> = {
  start: 'practice-start.net',
  shop: 'larkspur-goods.com',
  journal: 'tideline-journal.org',
  account: 'meadow-account.net',
  ferry: 'harbour-ferries.com',
  library: 'field-library.org',
  inn: 'dune-house.net',
  market: 'quayside-market.com',
}

export const siteOfPublicName = (host: string): string | undefined =>
  Object.keys(PUBLIC_NAMES).find((site) => PUBLIC_NAMES[site] === host.toLowerCase())
