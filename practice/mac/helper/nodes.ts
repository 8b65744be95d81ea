import type { DevTools } from '../chromium/devtools.ts'
import type { ScreenElement } from './accessibility.ts'

/**
 * Runs a function on an element, without pointer or keyboard. `script` runs in the element's page with the
 * element as `this`, and returns plain data. Rejects when the element has gone.
 */
export async function callOn<T>(
  devtools: DevTools,
  { session, node }: Pick<ScreenElement, 'session' | 'node'>,
  script: string,
  ...args: unknown[]
): Promise<T> {
  const { object } = await devtools.send('DOM.resolveNode', { backendNodeId: node }, session)
  const { result, exceptionDetails } = await devtools.send(
    'Runtime.callFunctionOn',
    {
      objectId: object.objectId,
      // A text node stands for its parent element.
      functionDeclaration: `function (...args) {
        const element = this.nodeType === Node.ELEMENT_NODE ? this : this.parentElement ?? document.scrollingElement
        return (${script}).apply(element, args)
      }`,
      arguments: args.map((value) => ({ value })),
      returnByValue: true,
      awaitPromise: true,
      userGesture: true,
    },
    session,
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}
