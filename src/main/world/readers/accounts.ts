import { personName } from '../../account/profile.ts'
import { firstOfEachId } from '../facts/fact.ts'
import { MINUTE_MS, type WorldReader } from './reader.ts'

export interface Connection {
  service: string
  account?: string
  readOnly?: boolean
  needsReauth?: boolean
}

/** `names` are asked in order until one returns a person's name. */
export const signinReader = (
  profile: () => Promise<{ id: string; email?: string } | null>,
  names: readonly (() => Promise<string | undefined>)[],
): WorldReader => ({
  source: 'jarn-signin',
  ttlMs: 10 * MINUTE_MS,
  async read() {
    const user = await profile()
    if (!user?.id) return null
    let name = ''
    for (const nameOf of names) name ||= personName(await nameOf().catch(() => ''))
    return [{ id: 'self:me', kind: 'self', attrs: { name, email: user.email } }]
  },
})

export const servicesReader = (deps: {
  connections(): Promise<readonly Connection[] | null>
  nameOf(service: string): string | undefined
}): WorldReader => ({
  source: 'connector',
  ttlMs: 2 * MINUTE_MS,
  async read() {
    const drafts = (await deps.connections())
      ?.filter(({ service }) => service)
      .map(({ service, account, readOnly, needsReauth }) => ({
        id: `acct:${service}`,
        kind: 'account',
        attrs: {
          service,
          name: deps.nameOf(service) ?? service,
          account,
          access: readOnly ? 'read' : 'write',
          signed_out: needsReauth ? 'yes' : '',
        },
      }))
    return drafts ? firstOfEachId(drafts) : null
  },
})
