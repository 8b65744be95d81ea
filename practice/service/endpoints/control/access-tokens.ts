import { control } from '../../practice-service.ts'

/** Expires every access token that has been issued. */
export const DELETE = control((_call, { accounts }) => {
  accounts.expireAccessTokens()
  return { status: 204 }
})
