import { AsyncLocalStorage } from 'node:async_hooks'
import { asObject } from '../../../shared/util/json.ts'
import type { ClickReceipt } from './click-receipt.ts'

/** What one call of an action channel did to the user's desktop. */
export interface ActionScope {
  channel: string
  /** How many actions were carried out. */
  executed: number
  /** The application in front as the call began. */
  app?: { id: string; name: string }
  /** The element that the call named. */
  target?: ClickReceipt
  /** The element that the last click hit. */
  receipt?: ClickReceipt
}

const scopes = new AsyncLocalStorage<ActionScope>()

export function noteActionExecuted(): void {
  const scope = scopes.getStore()
  if (scope) scope.executed++
}

export function noteClickReceipt(receipt: ClickReceipt): void {
  const scope = scopes.getStore()
  if (scope) scope.receipt = receipt
}

function attempt(hook: () => void): void {
  try {
    hook()
  } catch (error) {
    console.warn('[jarn-input] an action could not be described:', error)
  }
}

/**
 * Wraps an action channel's handler. `begin` supplies what is known before it runs, `settled` reports what it
 * did, and the result names what was clicked.
 */
export function withActionScope<Input>(
  channel: string,
  settled: (scope: ActionScope, input: Input, result: unknown) => void,
  begin: (scope: ActionScope, input: Input) => void,
) {
  return <Event>(handler: (event: Event, input: Input) => unknown) =>
    async (event: Event, input: Input): Promise<unknown> => {
      const scope: ActionScope = { channel, executed: 0 }
      attempt(() => begin(scope, input))
      const result = await scopes.run(scope, () => handler(event, input))
      attempt(() => settled(scope, input, result))
      const record = asObject(result)
      return record && scope.receipt ? { ...record, receipt: scope.receipt } : result
    }
}
