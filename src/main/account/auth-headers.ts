/** Signed-out callers authenticate with the public key alone. */
export const authHeaders = (anonKey: string, token = anonKey) => ({
  apikey: anonKey,
  authorization: `Bearer ${token}`,
})
