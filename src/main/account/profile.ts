import { textOr } from '../../shared/util/json.ts'
import { oneLine } from '../../shared/util/one-line.ts'
import type { AuthUser } from './session.ts'

/** Sign-in providers put an e-mail address or a number where an account has no name. */
export function personName(value: unknown): string {
  const name = oneLine(textOr(value, ''), 80)
  return /\p{L}/u.test(name) && !name.includes('@') ? name : ''
}

/** The signed-in user. The name that they typed wins over the sign-in provider's. */
export function profileOf(user: AuthUser | undefined, typedName?: string) {
  if (!user?.id) return null
  const { full_name, name: plainName, given_name } = user.user_metadata ?? {}
  const name = [typedName, full_name, plainName, given_name].map(personName).find(Boolean)
  return { id: user.id, ...(user.email && { email: user.email }), ...(name && { name }) }
}
