/** The host of an address without a leading "www."; empty when the address does not parse. */
export const siteHost = (address: string): string => URL.parse(address)?.hostname.replace(/^www\./, '') ?? ''
