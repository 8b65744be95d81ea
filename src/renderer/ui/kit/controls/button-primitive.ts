import { log } from '../kernel/change.ts'
import { value } from '../kernel/kinds.ts'
import type { Attributes } from '../kernel/part.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { changeSource } from '../kernel/source.ts'
import { layers } from '../popups/layer-stack.ts'
import { announcePending } from './announce-pending.ts'
import { type ActionDetails, runAction } from './run-action.ts'

/** "unknown" is the element of a render function. */
type ElementKind = 'button' | 'other' | 'unknown'

interface ButtonState {
  disabled: boolean
  /** The action's promise has not settled yet. */
  pending: boolean
  /** What the last action threw or rejected with. */
  error: unknown
}

interface DisabledOptions {
  disabled?: boolean | undefined
  /** A disabled element that keeps its place in the tab order. */
  focusable?: boolean | undefined
  type?: string | undefined
  tabindex?: string | undefined
}

/** How an element shows that it is disabled, by what kind of element it is. */
export function buttonElementAttrs(
  element: ElementKind,
  { disabled, focusable, type, tabindex }: DisabledOptions,
): Attributes {
  const isOutOfReach = disabled && !focusable
  const saysDisabled = disabled && (element !== 'button' || focusable)
  return {
    type: element === 'other' ? undefined : type,
    disabled: isOutOfReach && element !== 'other' ? '' : undefined,
    'aria-disabled': saysDisabled ? 'true' : undefined,
    tabindex: tabindex ?? (element === 'other' ? (isOutOfReach ? '-1' : '0') : undefined),
  }
}

interface ButtonOptions {
  pendingAnnouncement?: string | undefined
  debug?: boolean | undefined
}

function buttonApiBody(context: Context<ButtonOptions, ButtonState>) {
  const { store } = context
  announcePending(context, () => store.get().pending)

  return {
    /** Runs the action unless the button is disabled or its last action is still pending. */
    press(event: Event, action: (details: ActionDetails) => unknown) {
      if (store.get().disabled || store.get().pending) {
        // Without this a form would be submitted twice, and a disabled link would be followed.
        event.preventDefault()
        return
      }
      const write = (patch: Partial<ButtonState>) => {
        store.set(patch)
        log(context, 'action', patch, { source })
      }
      const source = changeSource('action', event)
      store.set({ error: undefined })
      runAction(action, source, {
        pending: (pending) => write({ pending }),
        done() {},
        failed(error) {
          console.error('The action of a button failed:', error)
          write({ error })
        },
      })
    },
  }
}

export const buttonPrimitive = definePrimitive({
  name: 'button',
  options: {
    disabled: 'boolean',
    focusableWhenDisabled: 'boolean',
    type: value<'button' | 'submit' | 'reset'>(),
    pendingAnnouncement: 'string',
    debug: 'boolean',
  },
  state: ({ disabled = false }): ButtonState => ({ disabled, pending: false, error: undefined }),
  sync: ({ disabled = false }) => ({ disabled }),
  api: buttonApiBody,
  slots: (slot) => ({
    root: slot({
      props: {
        element: value<ElementKind>(),
        type: 'string',
        focusableWhenDisabled: 'boolean',
        tabIndex: 'number',
      },
      state: ({ disabled, pending, error }) => ({ disabled, pending, error }),
      attrs: ({ disabled, pending, error }, { props }) => ({
        ...buttonElementAttrs(props.element ?? 'button', {
          disabled,
          focusable: props.focusableWhenDisabled,
          type: props.type,
          tabindex: props.tabIndex?.toString(),
        }),
        'aria-busy': pending ? 'true' : undefined,
        'data-disabled': disabled ? '' : undefined,
        'data-pending': pending ? '' : undefined,
        'data-error': error === undefined ? undefined : '',
      }),
      bind(el) {
        // It keeps double clicks on their control, also before the first popup.
        layers(el.ownerDocument)
        return undefined
      },
    }),
  }),
})
