import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { bannerContent } from './banner-copy.ts'

interface UpdateBannerProps {
  state: UpdaterState
  accept(): void
  dismiss(): void
}

export function UpdateBanner({ state, accept, dismiss }: UpdateBannerProps) {
  const { title, line, action, close } = bannerContent(state)
  const isWaiting = !action && !state.installQueued
  return (
    <section className="banner" aria-live="polite">
      <div className="words">
        <h1>{title}</h1>
        <p>{line}</p>
      </div>
      <button type="button" onClick={() => dismiss()}>
        {close}
      </button>
      {action && (
        <button type="button" className="main" onClick={() => accept()}>
          {action}
        </button>
      )}
      {isWaiting && <progress max={100} value={state.percent} aria-label="Download" />}
    </section>
  )
}
