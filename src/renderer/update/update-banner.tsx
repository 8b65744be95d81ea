/*
 * Shows the banner for one updater state and passes clicks on. It keeps no state of its own: the
 * words and the presence of the main button come from `bannerContent`.
 */
import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { Button } from '../ui/kit/controls/button.tsx'
import { bannerContent } from './banner-copy.ts'

interface UpdateBannerProps {
  state: UpdaterState
  accept(): void
  dismiss(): void
}

export function UpdateBanner({ state, accept, dismiss }: UpdateBannerProps) {
  const { title, line, action, close } = bannerContent(state)
  // A queued install has no action either, but nothing is left to download, so it gets no progress
  // bar.
  const isWaiting = !action && !state.installQueued
  return (
    <section className="banner" aria-live="polite">
      <div className="words">
        <h1>{title}</h1>
        <p>{line}</p>
      </div>
      <Button tone="plain" onClick={() => dismiss()}>
        {close}
      </Button>
      {action && (
        <Button className="main" onClick={() => accept()}>
          {action}
        </Button>
      )}
      {isWaiting && <progress max={100} value={state.percent} aria-label="Download" />}
    </section>
  )
}
