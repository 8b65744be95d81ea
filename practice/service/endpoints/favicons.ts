/*
 * Draws a lettered icon for the practice sites and hands other domains to the real endpoint.
 */
import { GET as realFavicons } from '../../../service/endpoints/favicons.ts'
import { open } from '../../../service/http/endpoint.ts'
import { siteOfPublicName } from '../../mac/apps/site-names.ts'

/**
 * Anchored in the middle at x = 16 of 32, so wide and narrow letters both sit centred.
 */
const iconOf = (letter: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="32" height="32">
<rect width="32" height="32" rx="7" fill="#3b6fd4"/>
<text x="16" y="23" text-anchor="middle" font-family="sans-serif" font-size="20" fill="#fff">${letter}</text>
</svg>`

/** The real endpoint reads only the public internet, where the practice sites do not exist. */
export const GET = open((call, service) => {
  const domain = call.url.searchParams.get('domain') ?? ''
  // Passes on the same call, so the real endpoint reads the query itself.
  if (!siteOfPublicName(domain)) return realFavicons.answer(call, service)
  return { headers: { 'content-type': 'image/svg+xml' }, body: iconOf(domain[0]!.toUpperCase()) }
})
