import type { Dialogs } from '../../platform/dialogs.ts'
import type { SupabaseAuth } from './auth-client.ts'
import type { HandoffAccount } from './handoff.ts'

interface AccountAccess {
  accessToken: string
  userId: string
  email?: string
}

/** Returns the signed-in user's credentials, or null when signed out. */
export async function getAuth(auth: Pick<SupabaseAuth, 'getCurrentSession'>): Promise<AccountAccess | null> {
  const session = await auth.getCurrentSession().catch(() => null)
  const accessToken = session?.access_token?.trim()
  const userId = session?.user?.id?.trim()
  if (!accessToken || !userId) return null
  return { accessToken, userId, ...(session?.user.email && { email: session.user.email }) }
}

const nameOf = (account: HandoffAccount) => account.email || 'another Jarn account'

/** Asks the user before a link from the browser switches the account. Only an explicit yes counts. */
export function createConfirmSwitch({ dialogs, siteUrl }: { dialogs: Dialogs; siteUrl: string }) {
  return async function confirmSwitch(
    current: HandoffAccount | null,
    next: HandoffAccount,
  ): Promise<boolean> {
    const [from, to] = [current && nameOf(current), nameOf(next)]
    const state = from ? `Jarn is signed in as ${from}.` : 'Nobody is signed in to Jarn.'
    const request = from ? `switch to ${to}` : `sign in as ${to}`
    const caution = from ? 'switch' : 'sign in'
    const pressed = await dialogs.showMessage({
      type: 'warning',
      message: `Sign Jarn in as ${to}?`,
      detail: `${state} A link from your browser asks to ${request}. Only ${caution} if you just signed in to that account on ${new URL(siteUrl).host} yourself.`,
      buttons: from
        ? [`Switch to ${to}`, `Stay signed in as ${from}`]
        : [`Sign in as ${to}`, 'Stay signed out'],
      defaultButton: 1,
      cancelButton: 1,
    })
    return pressed === 0
  }
}
