interface Page {
  url?: string
  url_host?: string
}

/** Many pages change the fragment while they are filled in. */
const addressOf = ({ url = '' }: Page) => url.replace(/#.*/s, '')

/** Remembers on which sites an ask has typed texts that nobody has sent yet. */
export function createUnsentTexts() {
  let askId: string | undefined
  /** For each host, the address of the page where the last act was a search. */
  const sites = new Map<string, { searched?: string }>()

  return {
    typed(ask: string, { url_host: host }: Page): void {
      if (ask !== askId) sites.clear()
      askId = ask
      if (host) sites.set(host, {})
    },

    /** A search has sent the text if it leads to another page. "Find address" only fills in the rest of a form. */
    searched({ url_host: host = '', ...page }: Page): void {
      if (sites.has(host)) sites.set(host, { searched: addressOf(page) })
    },

    sent: () => sites.clear(),

    /** Call before each act. */
    isOn(ask: string, { url_host: host = '', ...page }: Page): boolean {
      const site = ask === askId ? sites.get(host) : undefined
      if (!site) return false
      const { searched } = site
      const address = addressOf(page)
      if (searched !== undefined && (!address || address !== searched)) sites.delete(host)
      else site.searched = undefined
      return sites.has(host)
    },
  }
}
