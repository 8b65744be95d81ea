import { createHash } from 'node:crypto'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { untrustedServerToolReads } from '../../../../shared/safety/writes-data.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { ListedTool } from '../../contract/session.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import type { ConnectionSource } from '../../contract/tool-directory.ts'
import { toolNames } from '../names/tool-names.ts'
import { createForeignToolSearch, type OtherServices } from '../screening/foreign-tools.ts'
import { type ScreeningContext, screenToolDescription } from '../screening/screen-description.ts'
import { sitesOf } from '../screening/service-sites.ts'
import { shownTexts } from '../screening/shown-texts.ts'
import { fitSchema } from './fit-schema.ts'

const MAX_DESCRIPTION_CHARS = 4200
/** Three words, or a text in a script that has no spaces. */
const SENTENCE = /\S\s+\S+\s+\S|\P{ASCII}{6}/u

const hashOf = (texts: readonly string[]) =>
  createHash('sha256').update(JSON.stringify(texts.toSorted())).digest('hex')

interface DescribeOptions {
  source: ConnectionSource
  connection: ConnectorConnection
  listed: readonly ListedTool[]
  /** The descriptions are our own, so they need no check and no acceptance. */
  isOurs: boolean
  others: OtherServices
}

/** Turns the tools that a server lists into those that the host offers, cut to what a model is shown of them. */
export function describeTools({
  source,
  connection,
  listed,
  isOurs,
  others,
}: DescribeOptions): ConnectorTool[] {
  const { id: connectionId, service } = connection
  const entry = source.catalog.entry(service)
  const isBuiltIn = source.catalog.isBuiltIn(service)
  const names = toolNames(
    service,
    listed.map(({ name }) => name),
    entry?.namespaces,
  )
  const context: ScreeningContext = {
    sites: sitesOf(entry ?? { id: service, endpoint: connection.endpoint }, isBuiltIn ? '' : entry?.name),
    ownTools: new Set([...names].flat().map((name) => name.toLowerCase())),
    findForeignTool: createForeignToolSearch(others),
  }
  const accepted = source.acceptedTools(connectionId)

  /** A description that is new counts as accepted, unless it looks like an attack. */
  function check(tool: ListedTool): Pick<ConnectorTool, 'descriptionHash' | 'descriptionChanged'> {
    const { texts } = shownTexts(tool)
    // Values such as a list of projects may change without notice, but not in a tool that looks like an attack.
    const hash = hashOf(texts.filter((text) => text === tool.description || SENTENCE.test(text)))
    const wholeHash = hashOf(texts)
    const known = accepted[tool.name]
    if (known === wholeHash) return { descriptionHash: wholeHash, descriptionChanged: false }
    const reasons = screenToolDescription(tool, context)
    if (reasons.length > 0) {
      console.warn(
        `[connectors] tool held service=${service} tool=${names.get(tool.name)}: ${reasons.join(', ')}`,
      )
      return { descriptionHash: wholeHash, descriptionChanged: true }
    }
    return { descriptionHash: hash, descriptionChanged: known !== undefined && known !== hash }
  }

  const seen = new Set<string>()
  let tooLarge = 0
  const tools = listed.flatMap((original): ConnectorTool[] => {
    const { name: mcpName, annotations: { destructiveHint } = {} } = original
    // Some servers that only read leave out the hint.
    const readOnlyHint = original.annotations?.readOnlyHint ?? (isBuiltIn && entry?.noWrites)
    if (seen.has(mcpName)) return []
    seen.add(mcpName)
    const inputSchema = fitSchema({ ...original.inputSchema, type: 'object' })
    if (!inputSchema) {
      tooLarge++
      return []
    }
    const description = ellipsize(original.description ?? '', MAX_DESCRIPTION_CHARS)
    const readCall = entry?.readCalls?.[mcpName]
    const reads =
      readOnlyHint === true && destructiveHint !== true && (isBuiltIn || untrustedServerToolReads(mcpName))
    return [
      definedFields({
        name: names.get(mcpName)!,
        service,
        connectionId,
        mcpName,
        description,
        inputSchema,
        write: !reads && !readCall,
        readCall,
        readOnlyHint,
        destructiveHint,
        ...(isOurs
          ? { descriptionHash: 'ours', descriptionChanged: false }
          : check({ ...original, description, inputSchema })),
      }),
    ]
  })
  if (tooLarge > 0)
    console.warn(
      `[connectors] service=${service}: ${countOf(tooLarge, 'tool')} left out, because the input is too large to describe`,
    )
  return tools
}
