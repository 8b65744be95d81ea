import type { Context } from './primitive.ts'

/** The operations of a control, to be called from outside its component. They do nothing while it isn't mounted. */
export type Controller<Api> = {
  readonly [Name in keyof Api]: Api[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Result | undefined
    : Api[Name] | undefined
}

interface Attachment {
  api: object | undefined
}

const attachments = new WeakMap<object, Attachment>()

type AnyFunction = (...args: unknown[]) => unknown

/** Makes a controller. A page passes it to one control, and calls it from anywhere. */
export function createController<Api extends object>(): Controller<Api> {
  const attachment: Attachment = { api: undefined }
  const operations = new Map<PropertyKey, AnyFunction>()
  const read = (name: PropertyKey) => (attachment.api as Record<PropertyKey, unknown> | undefined)?.[name]

  /** The same function each time, so that a page can hold it. It finds the control when it is called. */
  function operationOf(name: PropertyKey): AnyFunction {
    const known = operations.get(name)
    if (known) return known
    const operation: AnyFunction = (...args) => {
      const member = read(name)
      return typeof member === 'function' ? member.apply(attachment.api, args) : undefined
    }
    operations.set(name, operation)
    return operation
  }

  const controller: object = new Proxy(
    {},
    {
      get(_, name) {
        // Without this a promise would take the controller for another promise.
        if (typeof name === 'symbol' || name === 'then') return undefined
        const member = read(name)
        return attachment.api && typeof member !== 'function' ? member : operationOf(name)
      },
      has: (_, name) => Object.hasOwn(attachment.api ?? {}, name),
      ownKeys: () => Reflect.ownKeys(attachment.api ?? {}),
      getOwnPropertyDescriptor: (_, name): PropertyDescriptor | undefined =>
        Object.hasOwn(attachment.api ?? {}, name)
          ? {
              configurable: true,
              enumerable: true,
              value: (controller as Record<PropertyKey, unknown>)[name],
            }
          : undefined,
    },
  )
  attachments.set(controller, attachment)
  return controller as Controller<Api>
}

/** Gives the operations to the controller of the options for as long as the control is mounted. */
export function connectController<Api extends object, State extends object>(
  { options, onOptions, whenKept }: Context<{ controller?: Controller<Api> | undefined }, State>,
  api: Api,
) {
  let connected: Controller<Api> | undefined
  let isKept = false

  function update() {
    const next = isKept ? options().controller : undefined
    if (next === connected) return
    const previous = connected && attachments.get(connected)
    // Another control may have taken it over.
    if (previous?.api === api) previous.api = undefined
    connected = next
    const attachment = next && attachments.get(next)
    if (attachment) attachment.api = api
  }
  const setKept = (next: boolean) => {
    isKept = next
    update()
  }
  onOptions(() => void update())
  whenKept(() => {
    setKept(true)
    return () => setKept(false)
  })
}
