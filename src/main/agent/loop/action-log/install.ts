import type { Account } from '../../../account/install.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import { threadEntryOfLog } from '../history/thread-entry.ts'
import { createAccountLog } from './account-log.ts'
import { createActionLog } from './action-log.ts'

interface ActionLogDeps {
  lifecycle: Pick<Lifecycle, 'keep'>
  account: Account
}

/** The record of the asks, which follows the signed-in account. */
export function installActionLog({ lifecycle, account }: ActionLogDeps) {
  const log = createAccountLog({
    dir: lifecycle.keep('actionLog', {
      facts: (facts) => log.forget(facts),
      asks: (askIds) => log.erase(askIds),
      memory: () => log.erase(),
    }),
    make: (dir) => createActionLog({ dir, toThread: threadEntryOfLog, warn: (line) => console.warn(line) }),
    // The stored session, because an ask must not wait for a token refresh before it can start or be stopped.
    account: async () => (await account.auth.sessions.read())?.user.id,
  })
  return log
}
