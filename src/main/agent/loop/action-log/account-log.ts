import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { ActionLog } from './action-log.ts'

/** Not an absolute path, so the signed-out log keeps to memory. */
const SIGNED_OUT = 'signed-out'

export interface AccountLog extends ActionLog {
  /** Switches to the log of the account that is signed in now. Run it before an ask's first entry. */
  sync(): Promise<void>
}

interface AccountLogOptions {
  /** The folder that holds the accounts' folders. */
  dir: string
  make(folder: string): ActionLog
  account(): string | null | undefined | Promise<string | null | undefined>
  onSwitch?(): void
}

const accountFolderName = (accountId: string): string =>
  `u-${createHash('sha256').update(accountId).digest('hex').slice(0, 24)}`

const ignoringFailure = <Value>(work: () => Value | Promise<Value>): Promise<Value | undefined> =>
  Promise.resolve()
    .then(work)
    .catch(() => undefined)

/** One action log for each account, so that no account reads the asks of another. */
export function createAccountLog({ dir, make, account, onSwitch }: AccountLogOptions): AccountLog {
  let log = make(SIGNED_OUT)
  /** Undefined until the first switch; empty when signed out. */
  let accountId: string | undefined
  let switching: Promise<void> | undefined

  async function switchLog(): Promise<void> {
    const signedIn = (await ignoringFailure(account)) || ''
    if (signedIn === accountId) return
    const previous = log
    log = make(signedIn ? join(dir, accountFolderName(signedIn)) : SIGNED_OUT)
    accountId = signedIn
    await ignoringFailure(() => onSwitch?.())
    await ignoringFailure(() => previous.flush())
  }

  function sync(): Promise<void> {
    switching ??= switchLog().finally(() => {
      switching = undefined
    })
    return switching
  }

  return {
    get persistent() {
      return log.persistent
    },
    sync,
    append: (entry) => log.append(entry),
    capsule: (capsule) => log.capsule(capsule),
    shot: (...shot) => log.shot(...shot),
    readShot: (path) => sync().then(() => log.readShot(path)),
    forget: (facts) => sync().then(() => log.forget(facts)),
    erase: (askIds) => sync().then(() => log.erase(askIds)),
    keptAnswers: (answers) => log.keptAnswers(answers),
    flush: () => log.flush(),
    entries: (askId) => sync().then(() => log.entries(askId)),
    thread: (count) => sync().then(() => log.thread(count)),
    earlier: (askIds) => sync().then(() => log.earlier(askIds)),
    artifact: (id) => sync().then(() => log.artifact(id)),
    search: (...request) => sync().then(() => log.search(...request)),
  }
}
