import { useEffect, useState } from 'react'

export const looksLikeHost = (value: string) => /^(?:[a-z\d-]+\.)+[a-z]{2,}$/i.test(value.trim())

const siteFaviconUrl = (host: string, serviceAddress: string) =>
  `${serviceAddress.replace(/\/+$/, '')}/s2/favicons?domain=${encodeURIComponent(host)}&sz=128`

/** Returns the address of a site's icon at Jarn's service, or null until the service's address is known. */
export function useSiteFavicon(host: string | undefined): string | null {
  const [serviceAddress, setServiceAddress] = useState('')
  const needed = Boolean(host)
  useEffect(() => {
    if (!needed) return
    window.jarn.getConfig().then(
      ({ supabaseUrl }) => setServiceAddress(supabaseUrl),
      () => {},
    )
  }, [needed])
  return host && serviceAddress ? siteFaviconUrl(host, serviceAddress) : null
}
