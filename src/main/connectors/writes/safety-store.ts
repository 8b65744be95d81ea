/*
 * Keeps the set of connection ids that may write, and decides from it whether a tool is exposed.
 * The set is loaded once, and each change goes into it first and then to the file as a whole.
 * Without a storage path the switches last as long as the object.
 */
import { writesData } from '../../../shared/safety/writes-data.ts'
import { asObject } from '../../../shared/util/json.ts'
import { DurableFile } from '../../storage/durable-file.ts'
import type { Exposure } from '../contract/connector-host.ts'
import type { ConnectorTool } from '../contract/tool.ts'

const MAX_SETTINGS_BYTES = 256 * 1024
const STORAGE_VERSION = 2

/**
 * Throwing marks the text as unusable, so that a damaged file can't switch anything on.
 */
function enabledIn(text: string): string[] {
  if (text.length > MAX_SETTINGS_BYTES) throw new Error('it is too large')
  const enabled = asObject(JSON.parse(text))?.writesEnabled
  if (!Array.isArray(enabled)) throw new Error('it holds no list')
  // A bad entry drops only itself: ["a", 5, ""] gives ["a"].
  return enabled.filter((id) => typeof id === 'string' && id !== '')
}

/** The connections in which Jarn may change something. Every other one is only read, also when the file is damaged. */
export class ConnectorSafetyStore {
  readonly #file: DurableFile | undefined
  /** Read on first use. */
  #loaded: Set<string> | undefined

  constructor({ storagePath }: { storagePath?: string } = {}) {
    this.#file =
      storagePath === undefined ? undefined : new DurableFile(storagePath, { store: 'service-writes' })
  }

  writesEnabled(connectionId: string | undefined): boolean {
    return !!connectionId && this.#enabled.has(connectionId)
  }

  setWritesEnabled(connectionId: string, enabled: boolean): void {
    if (!connectionId) throw new Error('Choose a connection.')
    // Only a literal true switches writes on; another truthy value, such as 1, switches them off.
    if (enabled === true) this.#enabled.add(connectionId)
    else this.#enabled.delete(connectionId)
    this.#save()
  }

  forgetConnection(connectionId: string): void {
    // An unknown id causes no write to the file.
    if (this.#enabled.delete(connectionId)) this.#save()
  }

  /** Whether the model may see and call the tool. */
  exposure(tool: ConnectorTool): Exposure {
    // An undefined flag counts as changed, and this comes first, so it also holds back tools that
    // only read.
    if (tool.descriptionChanged !== false || !tool.descriptionHash) return 'description_changed'
    return writesData(tool) && !this.writesEnabled(tool.connectionId) ? 'writes_off' : 'exposed'
  }

  get #enabled(): Set<string> {
    // With nothing to read, the set starts empty and every connection is read-only.
    this.#loaded ??= new Set(this.#file?.readIfPossible(enabledIn))
    return this.#loaded
  }

  #save(): void {
    this.#file?.write(JSON.stringify({ version: STORAGE_VERSION, writesEnabled: [...this.#enabled] }))
  }
}
