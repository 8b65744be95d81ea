/*
 * Draws a toast's icon as an inline SVG, picked by the toast's type from a table of stroked
 * shapes. The table must hold an entry for every toast type, so a new type without a shape fails
 * to compile.
 */
import type { ReactNode } from 'react'
import type { ToastType } from '../../kit/toasts/toaster.ts'

const CIRCLE = <circle cx="12" cy="12" r="9" opacity="0.35" />

const SHAPES: Record<ToastType, ReactNode> = {
  success: (
    <>
      {CIRCLE}
      <path data-glass-draw="" d="M8 12.5l2.75 2.75L16 9.5" />
    </>
  ),
  info: (
    <>
      {CIRCLE}
      <path d="M12 11v5.5M12 7.75v.01" />
    </>
  ),
  warning: (
    <>
      <path d="M12 4.5l8.5 14.5h-17z" opacity="0.35" />
      <path d="M12 10.5v3.75M12 16.9v.01" />
    </>
  ),
  error: (
    <>
      {CIRCLE}
      <path d="M9 9l6 6M15 9l-6 6" />
    </>
  ),
  loading: (
    <>
      <circle cx="12" cy="12" r="9" opacity="0.2" />
      <path d="M21 12a9 9 0 0 0-9-9" />
    </>
  ),
}

/**
 * The key makes React build a new svg when the type changes, so a toast that goes from loading to
 * success gets fresh elements.
 */
export const TypeIcon = ({ type, className }: { type: ToastType; className?: string | undefined }) => (
  <svg
    key={type}
    className={className}
    data-glass-spin={type === 'loading' ? '' : undefined}
    viewBox="0 0 24 24"
    width="20"
    height="20"
    fill="none"
    stroke="currentcolor"
    strokeWidth="2"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    {SHAPES[type]}
  </svg>
)
