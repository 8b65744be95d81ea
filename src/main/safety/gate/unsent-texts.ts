interface Page {
  url?: string
  url_host?: string
}

interface Site {
  typed: string
  /** The address of the page where the last act was a search. */
  searched?: string
}

/** Many pages change the fragment while they are filled in. */
const addressOf = ({ url = '' }: Page) => url.replace(/#.*/s, '')

/** Remembers what an ask has typed on which sites, and nobody has sent yet. */
export function createUnsentTexts() {
  let askId: string | undefined
  /** By their hosts. */
  const sites = new Map<string, Site>()

  return {
    typed(ask: string, { url_host: host, content }: Page & { content?: { text: string } }): void {
      if (ask !== askId) sites.clear()
      askId = ask
      const typed = [sites.get(host ?? '')?.typed, content?.text].filter(Boolean).join(' ')
      if (host) sites.set(host, { typed })
    },

    /** A search has sent the text if it leads to another page. "Find address" only fills in the rest of a form. */
    searched({ url_host: host = '', ...page }: Page): void {
      const site = sites.get(host)
      if (site) site.searched = addressOf(page)
    },

    sent: () => sites.clear(),

    /** What still stands on the site of the page, or undefined. Call before each act. */
    on(ask: string, { url_host: host = '', ...page }: Page): string | undefined {
      const site = ask === askId ? sites.get(host) : undefined
      if (!site) return undefined
      const { searched } = site
      const address = addressOf(page)
      if (searched !== undefined && (!address || address !== searched)) sites.delete(host)
      else site.searched = undefined
      return sites.get(host)?.typed
    },
  }
}
