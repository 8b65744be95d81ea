import { isTerminalTarget } from '../../desktop/focus/app-keys.ts'
import { askCallsForTerminalTarget, askIsAboutAgent } from './terminal-asks.ts'

interface GateDeps {
  hosts(): Promise<readonly string[]>
  /** The armed ask turned out to be a terminal job once the known hosts arrived. */
  onOpen(): void
}

interface ArmedRun {
  ask: string
  terminalJob: boolean
  /** Both are keyed by the terminal application's name. */
  pendingLines: Map<string, string>
  freshShells: Set<string>
  /** What the run's command lines wrote. */
  writtenFiles: Set<string>
}

const meansTerminal = (word = '') => /^(?:terminal|shell|command)$/i.test(word.trim())

/** What the current run may do in terminals, and what it has typed there so far. */
export class TerminalInputGate {
  readonly #deps: GateDeps
  #run: ArmedRun | undefined

  constructor(deps: GateDeps) {
    this.#deps = deps
  }

  arm(ask: string, { route }: { route?: string } = {}): void {
    const terminalJob = meansTerminal(route) || askCallsForTerminalTarget(ask, { hosts: [] })
    const run: ArmedRun = {
      ask,
      terminalJob,
      pendingLines: new Map(),
      freshShells: new Set(),
      writtenFiles: new Set(),
    }
    this.#run = run
    if (!terminalJob) void this.#openForKnownHost(run)
  }

  disarm(): void {
    this.#run = undefined
  }

  routeMeansSurface(surface: string): void {
    if (this.#run && meansTerminal(surface)) this.#run.terminalJob = true
  }

  askNamesApp(name: string): void {
    if (this.#run && isTerminalTarget(name, '')) this.#run.terminalJob = true
  }

  terminalJob(): boolean {
    return this.#run?.terminalJob ?? false
  }

  /** True while a run is armed whose ask does not call for a terminal. */
  gates(): boolean {
    return this.#run !== undefined && !this.#run.terminalJob
  }

  agentAsk(): boolean {
    return askIsAboutAgent(this.askText())
  }

  askText(): string {
    return this.#run?.ask ?? ''
  }

  pendingLine(app: string): string {
    return this.#run?.pendingLines.get(app) ?? ''
  }

  setPendingLine(app: string, text: string): void {
    this.#run?.pendingLines.set(app, text)
  }

  writtenFiles(): Set<string> {
    return this.#run?.writtenFiles ?? new Set()
  }

  freshShell(app: string): boolean {
    return this.#run?.freshShells.has(app) ?? false
  }

  noteFreshShell(app: string): void {
    this.#run?.freshShells.add(app)
    this.#run?.pendingLines.delete(app)
  }

  /** The shell has been given a command, so it is no longer known to be idle. */
  spendFreshShell(app: string): void {
    this.#run?.freshShells.delete(app)
  }

  async #openForKnownHost(run: ArmedRun): Promise<void> {
    const hosts = await this.#deps.hosts().catch(() => [])
    // Another ask may have been armed while the hosts were read.
    if (this.#run !== run || run.terminalJob || !askCallsForTerminalTarget(run.ask, { hosts })) return
    run.terminalJob = true
    this.#deps.onOpen()
  }
}
