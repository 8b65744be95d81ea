import { createCallAsUser } from './call-as-user.ts'

/** A backend that gives these replies in turn: a number is a status without a body. */
export function backendWith(replies: (object | number)[], { signedIn = true } = {}) {
  const sent: Record<string, unknown>[] = []
  const callAsUser = createCallAsUser({
    supabaseUrl: 'http://127.0.0.1:1',
    supabaseAnonKey: 'public',
    getAccessToken: async () => (signedIn ? 'token' : null),
    refresh: async () => 'fresh',
    async fetchImpl(_url, init) {
      const reply = replies[sent.push(JSON.parse(String(init?.body))) - 1]
      return typeof reply === 'number' ? Response.json({}, { status: reply }) : Response.json(reply)
    },
  })
  return { callAsUser, sent }
}
