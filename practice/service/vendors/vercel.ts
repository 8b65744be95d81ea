/*
 * Answers requests for the user, the teams, the projects and the page figures of one site. The
 * checks narrow step by step: first the key, then membership of the team, then the team that the
 * query names, then the project. The returned `site` is read at each request, so a changed figure
 * shows in the next answer.
 */
import { type PlayedVendor, refused } from './vendor.ts'

/** Vercel's interface to one team with one site. The key "personal-key" belongs to no team. */
export function playVercel() {
  const site = { name: 'harbour-site', pageviews: 1840, visitors: 612 }
  const TEAM = 'team_harbour1'

  function answer(request: Request, { pathname, searchParams: query }: URL): Response {
    const key = request.headers.get('authorization')?.slice('Bearer '.length) ?? ''
    // A missing header becomes an empty key, which is refused just as "expired" is, in capitals or
    // not.
    if (/^(?:expired)?$/i.test(key)) return refused(403, { code: 'forbidden', message: 'Not authorized' })
    const isMember = key !== 'personal-key'
    if (pathname === '/v2/user') return Response.json({ user: { username: 'ann' } })
    if (pathname === '/v2/teams')
      return Response.json({ teams: isMember ? [{ id: TEAM, slug: 'harbour' }] : [] })
    // The team may be named by id or by slug. A member who names neither gets an empty list of
    // projects.
    const seesSite = isMember && (query.get('teamId') === TEAM || query.get('slug') === 'harbour')
    if (pathname === '/v10/projects')
      return Response.json({ projects: seesSite ? [{ name: site.name }] : [] })
    if (!seesSite || query.get('projectId') !== site.name)
      return refused(404, { code: 'not_found', message: 'Project not found' })
    return Response.json({ version: 1, data: { pageviews: site.pageviews, visitors: site.visitors } })
  }

  return { contents: { site }, site, hosts: { 'api.vercel.com': answer } satisfies PlayedVendor['hosts'] }
}
