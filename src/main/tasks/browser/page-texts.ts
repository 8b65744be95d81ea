import { readFile } from 'node:fs/promises'
import { oneLine } from '../../../shared/util/one-line.ts'
import { CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import { isOnThisComputer, webAddress } from '../../safety/outflow/places.ts'
import type { Approvals } from '../contract/approvals.ts'
import type { PrivateTexts, ToPage } from '../runtime/private-texts.ts'

const SHOWN_CHARS = 120
const FILE_CHARS = 200_000

/** What the worker does that gives a page a text. */
export type Sending =
  | { by: 'open'; address: string }
  | { by: 'type'; address: string; text: string }
  | { by: 'upload'; address: string; path: string }

const lineOf = (sending: Sending): string => {
  switch (sending.by) {
    case 'open':
      return `open ${sending.address}`
    case 'type':
      return `type "${oneLine(sending.text, SHOWN_CHARS)}"`
    case 'upload':
      return `upload ${sending.path}`
  }
}

async function outgoingOf(sending: Sending): Promise<ToPage> {
  const { address } = sending
  if (sending.by === 'open') return { to: 'address', address }
  const text =
    sending.by === 'type' ? sending.text : (await readFile(sending.path, 'utf8')).slice(0, FILE_CHARS)
  return { to: 'page', address, text }
}

/** Keeps what the worker has read on this computer from the sites that it opens, unless the user agrees. */
export function createPageTexts(privateTexts: Pick<PrivateTexts, 'checkPage' | 'allowPage' | 'read'>) {
  return {
    /** Throws a `CommandPolicyHold` for a text that needs the user's yes. */
    async hold(sending: Sending, approvals: Approvals): Promise<void> {
      const outgoing = await outgoingOf(sending)
      const held = await privateTexts.checkPage(outgoing)
      if (!held) return
      const command = lineOf(sending)
      const key = commandKey('browser', [command, held.place])
      const reason = `would send text to ${held.place} that was read on this computer`
      if (!approvals.allows(key))
        throw new CommandPolicyHold({ verdict: 'ask', reason, command, isAct: true }, key)
      privateTexts.allowPage(outgoing)
    },

    /** Notes what the worker has read in a page. Where the user is signed in, it is theirs. */
    read(text: string, address: string, isSignedIn: boolean): void {
      const url = webAddress(address)
      const isPublic = url !== null && !isOnThisComputer(url) && !isSignedIn
      privateTexts.read({ text, from: address, kind: isPublic ? 'public' : 'private' })
    },
  }
}
