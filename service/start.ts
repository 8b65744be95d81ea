/*
 * Wires the backend together and runs it as one HTTP server on 127.0.0.1. The options are laid
 * over the defaults, the folder and database are opened, and the tickets, accounts and records
 * share that one database through `sql`. Requests go to a handler built from the endpoint table,
 * upgrades to the phone channels. An optional extension adds tables, endpoints and middleware, and
 * supplies the context. Closing ends with the database, because requests may use it until their
 * connections are gone.
 */
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Accounts, createAccounts } from './accounts/accounts.ts'
import { createAccountMail, type Mail } from './accounts/mail.ts'
import { createTickets } from './accounts/tickets.ts'
import { createFrames } from './computer-use/frames.ts'
import { ENDPOINTS } from './endpoints/table.ts'
import type { EndpointTable, Service } from './http/endpoint.ts'
import { createRequestHandler, type Middleware } from './http/serve.ts'
import { createPhoneChannels } from './phones/channels.ts'
import { createRecords } from './records/records.ts'
import { SERVICE_DEFAULTS, type ServiceSettings } from './settings.ts'
import { openDatabase, type Sql } from './tables/database.ts'

export type ServiceOptions = Pick<ServiceSettings, 'port' | 'folder'> & Partial<ServiceSettings>

/** What a host adds to the service. Its endpoints get a context of its own making. */
export interface ServiceExtension<Context extends Service> {
  /**
   * Runs at every opening of the database, after the built-in tables, so its statements must bear
   * repetition.
   */
  tables: string
  endpoints: EndpointTable<Context>
  contextOf(service: Service): Context
  middleware: Middleware
  deliverMail(mail: Mail, service: { sql: Sql; address(): string }): void
}

/** Long, because a request fails when the server closes its idle connection just then. */
const KEEP_ALIVE_MS = 600_000

export interface RunningService {
  port: number
  /** Whether all accounts were lost, because the stored data was damaged. */
  hasLostAccounts: boolean
  accounts: Accounts
  close(): Promise<void>
}

/** Starts the backend on the loopback address. */
export async function startService<Context extends Service>(
  options: ServiceOptions,
  extension?: ServiceExtension<Context>,
): Promise<RunningService> {
  // An option that is present but undefined still replaces its default.
  const settings: ServiceSettings = { ...SERVICE_DEFAULTS, ...options }
  mkdirSync(settings.folder, { recursive: true, mode: 0o700 })
  const database = openDatabase(settings.folder, extension?.tables)
  const { sql } = database
  const server = createServer({ keepAliveTimeout: KEEP_ALIVE_MS })
  // Before the server listens `server.address()` is null, so `port()` and `address()` throw until
  // then, also when `contextOf` calls them.
  const port = () => (server.address() as AddressInfo).port
  const address = () => `http://127.0.0.1:${port()}`
  const tickets = createTickets(sql)
  const deliver = extension && ((mail: Mail) => extension.deliverMail(mail, { sql, address }))
  const service: Service = {
    settings,
    address,
    sql,
    tickets,
    accounts: createAccounts(sql, settings),
    mail: createAccountMail({ tickets, address, deliver, openPage: settings.openPage }),
    records: createRecords(sql),
    frames: createFrames(),
  }
  // An extension's endpoint replaces a built-in one with the same key, because it is spread last.
  server.on(
    'request',
    extension
      ? createRequestHandler(
          extension.contextOf(service),
          { ...ENDPOINTS, ...extension.endpoints },
          extension.middleware,
        )
      : createRequestHandler(service, ENDPOINTS),
  )
  server.on('request', ({ method }, response) => {
    // Methods other than GET and HEAD count as changes, whose earlier text may still be in the log
    // file.
    if (method !== 'GET' && method !== 'HEAD') response.once('close', database.clearLogSoon)
  })
  const phoneChannels = createPhoneChannels(service)
  server.on('upgrade', phoneChannels.upgrade)

  try {
    server.listen(settings.port, '127.0.0.1')
    // Rejects if the server emits an error first, which is how a taken port reaches the catch
    // block.
    await once(server, 'listening')
  } catch (error) {
    database.close()
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    throw new Error(
      `Port ${settings.port} is taken: end the program that uses it, or name another port in JARN_SERVICE_PORT.`,
      { cause: error },
    )
  }
  return {
    port: port(),
    hasLostAccounts: database.isReplaced,
    accounts: service.accounts,
    async close() {
      const closed = once(server, 'close')
      // The close event waits for the connections to end. `closeAllConnections` leaves upgraded
      // sockets alone, so the phone channels are closed separately.
      server.close()
      phoneChannels.close()
      server.closeAllConnections()
      await closed
      database.close()
    },
  }
}
