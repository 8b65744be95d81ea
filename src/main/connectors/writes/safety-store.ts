import { readFileSync } from 'node:fs'
import { writesData } from '../../../shared/safety/writes-data.ts'
import { asObject } from '../../../shared/util/json.ts'
import { moveAside, writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'
import type { Exposure } from '../contract/connector-host.ts'
import type { ConnectorTool } from '../contract/tool.ts'

const MAX_SETTINGS_BYTES = 256 * 1024
const STORAGE_VERSION = 2

const reasonOf = (error: unknown) => errorCode(error) ?? (error instanceof Error ? error.message : 'error')

/** The connections in which Jarn may change something. Every other one is only read, also when the file is damaged. */
export class ConnectorSafetyStore {
  readonly #path: string | undefined
  /** Read on first use. */
  #loaded: Set<string> | undefined
  #warned = false

  constructor({ storagePath }: { storagePath?: string } = {}) {
    this.#path = storagePath
  }

  writesEnabled(connectionId: string | undefined): boolean {
    return !!connectionId && this.#enabled.has(connectionId)
  }

  setWritesEnabled(connectionId: string, enabled: boolean): void {
    if (!connectionId) throw new Error('Choose a connection.')
    if (enabled === true) this.#enabled.add(connectionId)
    else this.#enabled.delete(connectionId)
    this.#save()
  }

  forgetConnection(connectionId: string): void {
    if (this.#enabled.delete(connectionId)) this.#save()
  }

  /** Whether the model may see and call the tool. */
  exposure(tool: ConnectorTool): Exposure {
    if (tool.descriptionChanged !== false || !tool.descriptionHash) return 'description_changed'
    return writesData(tool) && !this.writesEnabled(tool.connectionId) ? 'writes_off' : 'exposed'
  }

  get #enabled(): Set<string> {
    this.#loaded ??= new Set(this.#read())
    return this.#loaded
  }

  #read(): string[] {
    if (this.#path === undefined) return []
    try {
      const text = readFileSync(this.#path, 'utf8')
      if (text.length > MAX_SETTINGS_BYTES)
        throw new Error('Connector safety settings exceed their size limit.')
      const enabled = asObject(JSON.parse(text))?.writesEnabled
      if (!Array.isArray(enabled)) throw new Error('Connector safety settings are invalid.')
      return enabled.filter((id) => typeof id === 'string' && id !== '')
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return []
      console.warn(
        `[jarn-connectors] Could not read connector safety settings; writes are off for every connection (${reasonOf(error)}).`,
      )
      try {
        moveAside(this.#path)
      } catch {
        // The next save replaces it.
      }
      return []
    }
  }

  #save(): void {
    if (this.#path === undefined) return
    try {
      const content = { version: STORAGE_VERSION, writesEnabled: [...this.#enabled] }
      writeFileAtomicSync(this.#path, JSON.stringify(content))
      this.#warned = false
    } catch (error) {
      if (!this.#warned)
        console.warn(
          `[jarn-connectors] Connector safety settings could not be saved; they hold for this session only (${reasonOf(error)}).`,
        )
      this.#warned = true
    }
  }
}
