import type { JsonObject } from '../../../shared/util/json.ts'

/** The arguments of one ssh command. The command policy decides whether it may run. */
export type SshArguments = readonly string[]

/** The user's other machines, as one run of a worker may reach them. */
export interface RemoteMachines {
  /** What the worker is told of them. Empty or begins with a space. */
  note: string
  /** The names in lower case under which ssh reaches those that run Windows. */
  windowsHosts: ReadonlySet<string>
  /** Return undefined when the input means this computer, and throw for a host that is no name. */
  remoteRead(input: JsonObject): SshArguments | undefined
  remoteSearch(input: JsonObject): SshArguments | undefined
  codexSessions(input: JsonObject): SshArguments | undefined
}
