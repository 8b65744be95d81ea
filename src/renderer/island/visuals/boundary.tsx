import type { ReactNode } from 'react'
import { ErrorBoundary } from 'react-error-boundary'

interface BoundaryProps {
  /** The tag of the warning in the log. */
  name: string
  /** What the children draw. They are tried again when it changes. */
  input: unknown
  children: ReactNode
}

/** Draws nothing in place of children that throw, so that the rest of the answer stays. */
export function Boundary({ name, input, children }: BoundaryProps) {
  return (
    <ErrorBoundary
      fallback={null}
      resetKeys={[input]}
      onError={(error) => console.warn(`[${name}] render failed`, error)}
    >
      {children}
    </ErrorBoundary>
  )
}
