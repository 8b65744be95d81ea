import type { ConnectorResumeEvent } from '../../../shared/connectors/asks.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import { isSameIssuer } from '../sign-in/discovery/sign-in-server.ts'
import { isHold, type ParkedConnectorAsk, type ParkedConnectorAsks } from './parked-asks.ts'

const MAX_REASON_CHARS = 120

export interface ResumeDeps {
  host: Pick<ConnectorHost, 'connections' | 'forTask' | 'writesOn'>
  /** The id of the Jarn account that is signed in. */
  account(): Promise<string | undefined>
}

/** Why the ask does not go on: for the log, and for the user. */
interface Refusal {
  why: string
  line: string
}

/** Whether the user has connected the very server, or account, that the ask was meant for. */
function isSameConnection(
  { reason, identity }: ParkedConnectorAsk,
  connection: ConnectorConnection,
): boolean {
  if (isHold(reason)) return connection.id === identity.id
  if (reason === 'not_connected' && !identity.id) return true
  const { issuer, resource } = connection
  // Only the sign-in of an MCP server names a resource.
  const isSameServer =
    resource || identity.resource ? resource === identity.resource : connection.endpoint === identity.endpoint
  const isSameSignIn =
    issuer || identity.issuer ? isSameIssuer(issuer, identity.issuer) : connection.id === identity.id
  return isSameServer && isSameSignIn
}

async function findRefusal(parked: ParkedConnectorAsk, deps: ResumeDeps): Promise<Refusal | undefined> {
  const { service, name, verb, ask, tool } = parked
  const account = await deps.account().catch(() => undefined)
  if (account !== parked.account)
    return {
      why: 'jarn account changed',
      line: `You switched Jarn accounts, so I dropped the earlier ${name} request. Ask me again if you still want it.`,
    }
  const connection = deps.host.connections().find((each) => each.service === service && !each.needsReauth)
  if (!connection)
    return {
      why: 'still signed out',
      line: `${name} still is not signed in, so I did not run that. Ask me again once it is.`,
    }
  if (!isSameConnection(parked, connection))
    return {
      why: 'different server or account',
      line: `That signed in to a different ${name} than before, so I did not run the earlier request. Ask me again if you want it there.`,
    }
  if (verb === 'write' && !deps.host.writesOn(connection.id))
    return {
      why: 'writes off',
      line: `Changes to ${name} are off in Connections, so I did not run that.`,
    }
  const { tools } = await deps.host.forTask({ services: [service] }).definitions(ask)
  if (tools.length === 0)
    return {
      why: 'no tools',
      line: `${name} is signed in, but none of its tools are available to me right now. Ask me again in a moment.`,
    }
  if (tool && !tools.some((each) => each.name === tool))
    return {
      why: `tool ${tool} missing`,
      line: `${name} signed in without access to what that request needs, so I did not run it.`,
    }
  return undefined
}

/**
 * Takes the ask that waits for the service, after a sign-in or when the user has lifted a hold, and decides whether
 * it may still run. Returns undefined when none waits. Never rejects.
 */
export async function resumeAfterConnect(
  asks: Pick<ParkedConnectorAsks, 'take'>,
  service: string,
  deps: ResumeDeps,
): Promise<ConnectorResumeEvent | undefined> {
  const parked = asks.take(service)
  if (!parked) return undefined
  const { id, name, reason } = parked
  const refusal = await findRefusal(parked, deps).catch(
    (error): Refusal => ({
      why: error instanceof Error ? cutCharsSafe(error.message, MAX_REASON_CHARS) : 'error',
      line: `I couldn't reach ${name} after signing in, so I did not run that. Ask me again in a moment.`,
    }),
  )
  if (refusal) {
    console.log(`[jarn-connectors] parked ${service} ask not resumed: ${refusal.why}`)
    return { id, service, name, ok: false, line: refusal.line }
  }
  const after = isHold(reason)
    ? `the user lifted ${reason}`
    : reason === 'not_connected'
      ? 'connect'
      : 'sign-in'
  const seconds = Math.round((Date.now() - parked.parkedAt) / 1000)
  console.log(`[jarn-connectors] parked ${service} ask resumes after ${after} (${seconds}s parked)`)
  return { id, service, name, ok: true, ask: parked.ask, verb: parked.verb }
}
