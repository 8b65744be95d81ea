/** What the backend knows a caller by: whoever isn't signed in calls with the public key alone. */
export const authHeaders = (anonKey: string, token = anonKey) => ({
  apikey: anonKey,
  authorization: `Bearer ${token}`,
})
