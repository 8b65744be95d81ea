import { open } from '../../http/endpoint.ts'
import { deadLink, message } from '../../http/page.ts'

/** Where the link of a confirmation mail leads. Mail scanners open it before the user does. */
export const GET = open(({ url }, { accounts, tickets }) => {
  const ticket = tickets.read('confirm address', url.searchParams.get('token') ?? '')
  if (!ticket) return deadLink()
  accounts.confirm(ticket.userId)
  return message('Your address is confirmed', 'Go back to Jarn and press Continue.')
})
