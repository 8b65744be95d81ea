import { control } from '../../practice-service.ts'

/** Makes every access token that is out there expire. */
export const DELETE = control((_call, { accounts }) => {
  accounts.expireAccessTokens()
  return { status: 204 }
})
