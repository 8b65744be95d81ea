import { isValidElement, type ReactNode } from 'react'
import { isPlainRecord } from '../kernel/equality.ts'
import type { Release } from '../kernel/events.ts'
import { overlays } from './overlays.ts'

export type ToastType = 'success' | 'info' | 'warning' | 'error' | 'loading'

export interface ToastAction {
  label: string
  /** The toast closes when this is done. If it fails, the toast stays. */
  onPress?(): unknown
  /** Makes the action a link. */
  href?: string
}

export interface ToastOptions {
  /** The id of a toast that this one replaces. */
  id?: string
  title?: ReactNode
  description?: ReactNode
  action?: ToastAction
  /** What the close button is called and does. */
  cancel?: { label: string; onCancel?(): unknown }
  /** Milliseconds. `Infinity` keeps the toast until it is closed. */
  duration?: number
  /** False takes away the close button and the swipe. */
  dismissible?: boolean
  /** An assertive toast interrupts what a screen reader says. */
  priority?: 'polite' | 'assertive'
}

export interface Toast extends ToastOptions {
  id: string
  type: ToastType
  duration: number
  priority: 'polite' | 'assertive'
  /** Changes with the content. */
  version: number
  /** The more recent toast has the larger one. */
  order: number
}

const DURATIONS: Record<ToastType, number> = {
  success: 5000,
  info: 6000,
  warning: 8000,
  error: 10_000,
  loading: Number.POSITIVE_INFINITY,
}
/** A toast with an action gives time to reach it. */
const ACTION_DURATION = 10_000

const isOptions = (content: unknown): content is ToastOptions =>
  isPlainRecord(content) && !isValidElement(content)

type Post = (content: ReactNode | ToastOptions) => string

export interface Toaster extends Record<ToastType, Post> {
  /** Closes a toast, or all of them. Returns whether there was one to close. */
  dismiss(id?: string): boolean
  /** The most recent first. The same list until it changes. */
  toasts(): readonly Toast[]
  subscribe(listener: () => void): Release
}

/** Makes a list of toasts. A `ToastRegion` shows them. With `single`, each toast replaces the last. */
export function createToaster({ single = false } = {}): Toaster {
  let toasts: readonly Toast[] = []
  let count = 0
  const listeners = new Set<() => void>()

  function change(next: readonly Toast[]) {
    toasts = next
    for (const listener of [...listeners]) listener()
  }

  /** Puts a region over the page where it shows none. */
  function showRegion() {
    const isAsked = overlays.entries().some(({ data }) => data === toaster)
    if (listeners.size === 0 && !isAsked && toasts.length > 0) overlays.mount('toasts', toaster)
  }

  const post =
    (type: ToastType): Post =>
    (content) => {
      const options = isOptions(content) ? content : { title: content }
      count += 1
      const id = options.id ?? (single ? 'toast' : `toast-${count}`)
      const known = toasts.find((toast) => toast.id === id)
      const toast: Toast = {
        ...options,
        duration: options.duration ?? Math.max(DURATIONS[type], options.action ? ACTION_DURATION : 0),
        priority: options.priority ?? (type === 'error' ? 'assertive' : 'polite'),
        id,
        type,
        version: count,
        order: known?.order ?? count,
      }
      change(known ? toasts.map((each) => (each === known ? toast : each)) : [toast, ...toasts])
      overlays.whenHosted(showRegion)
      return id
    }

  const toaster: Toaster = {
    success: post('success'),
    info: post('info'),
    warning: post('warning'),
    error: post('error'),
    loading: post('loading'),
    dismiss(id) {
      const left = id === undefined ? [] : toasts.filter((toast) => toast.id !== id)
      if (left.length === toasts.length) return false
      change(left)
      return true
    },
    toasts: () => toasts,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  return toaster
}

const PAGE_TOASTER = Symbol.for('ui-sdk.toast@1')
const page = globalThis as { [PAGE_TOASTER]?: Toaster }

/** The page's toasts. The page shows them with one `ToastRegion`. */
page[PAGE_TOASTER] ??= createToaster()
export const toast = page[PAGE_TOASTER]
