/*
 * Turns a write request into the card on which the user decides. The arguments become rows first,
 * and the summary and the destination are then picked from those rows, so they repeat what the
 * user can see there. The caller supplies the id, the spoken service name and the expiry.
 */
import type { ConnectorWriteCard } from '../../../shared/island/records.ts'
import { mailboxTaskId } from '../../../shared/mailbox/messages.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { capitalised, wordSet } from '../../../shared/util/words.ts'
import { isDestinationKey, nameWords, textKeys } from '../../safety/gate/services/argument-keys.ts'
import type { ConnectorWriteRequest } from '../contract/write-gate.ts'
import { plainText, writeDetails, writeFields } from './card-fields.ts'

const MAX_ACCOUNT_CHARS = 80
const MAX_ITEM_CHARS = 120
const HEADLINES = wordSet('title name subject summary text message content body comment description')
/** Say more exactly where a write goes than a project or a folder does. */
const RECIPIENTS = wordSet(
  'to recipient recipients channel email emails phone attendees invitees participants',
)

type Card = Pick<ConnectorWriteCard, 'details' | 'fields'>

/** "Create issue" for "tracker_create_issue". */
function actionLabel({ service, toolName, mcpName = toolName }: ConnectorWriteRequest): string {
  const words = nameWords(mcpName)
  const own = nameWords(service)
  // The service's words are cut only when more words follow, so a tool named just like its service
  // keeps a label.
  const isPrefixed = own.length < words.length && own.every((word, index) => words[index] === word)
  return capitalised((isPrefixed ? words.slice(own.length) : words).join(' '))
}

/**
 * A path without a text key gives an empty word.
 */
const lastWord = (path: readonly (string | number)[]) => nameWords(textKeys(path).at(-1) ?? '').at(-1) ?? ''

function headline({ details, fields }: Card, item = ''): string {
  // The first matching row wins, in the order of the rows.
  const named = fields.find(({ path }) => HEADLINES.has(lastWord(path)))
  const about = plainText(item, MAX_ITEM_CHARS)
  // Item "Login page is slow (ENG-42)" and body "Tom has it." give "Login page is slow (ENG-42):
  // Tom has it."; if one is absent, the other stands without the colon.
  if (named || about) return [about, named?.value].filter(Boolean).join(': ')
  const [first] = details
  return first ? `${first.label}: ${first.value}` : 'It sends no further details.'
}

function destinationOf({ fields }: Card): string | undefined {
  const reached = fields.filter(({ path }) => textKeys(path).some(isDestinationKey))
  // A recipient beats an earlier project or folder. For the tests' issue no recipient exists, so
  // the team's "ENG" is shown.
  return (reached.find(({ path }) => RECIPIENTS.has(lastWord(path))) ?? reached[0])?.value
}

interface BuildCardOptions {
  id: string
  request: ConnectorWriteRequest
  /** The service's spoken name. */
  service: string
  edited: boolean
  expiresAt: number
}

/** What the user is shown of a write. */
export function buildCard({ id, request, service, edited, expiresAt }: BuildCardOptions): ConnectorWriteCard {
  // Also carries the counts of rows left out, which the spread below puts on the card.
  const rows = { ...writeDetails(request.args), ...writeFields(request.args) }
  return {
    id,
    taskId: mailboxTaskId('connector', id),
    service,
    action: actionLabel(request),
    summary: headline(rows, request.item),
    ...rows,
    ...presentFields({
      destination: destinationOf(rows),
      account: plainText(request.account ?? '', MAX_ACCOUNT_CHARS),
    }),
    ...(edited && { edited }),
    untrusted: request.untrustedContextSeen === true && !request.isAskedFor,
    expiresAt,
  }
}
