/*
 * Confirms a mailed address by its ticket, and answers with a page either way.
 */
import { open } from '../../endpoint.ts'
import { message } from '../../page.ts'

/** Where the link of a confirmation mail leads. */
export const GET = open(({ url }, { accounts, tickets }) => {
  const ticket = tickets.take('confirm address', url.searchParams.get('token') ?? '')
  if (!ticket)
    return message(
      'This link no longer works',
      'It was used before, or it is too old. Ask for a new one in Jarn.',
      410,
    )
  // The ticket names the user, so the browser need not be signed in.
  accounts.confirm(ticket.userId)
  return message('Your address is confirmed', 'Go back to Jarn and press Continue.')
})
