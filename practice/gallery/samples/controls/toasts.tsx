/*
 * Maps two sample names to toast regions, one expanded with up to five toasts and one with the
 * region's defaults. In each, `play` raises toasts on the toaster that the region in `content` was
 * given.
 */
import { ToastRegion } from '../../../../src/renderer/ui/kit/toasts/toast-region.tsx'
import { createToaster } from '../../../../src/renderer/ui/kit/toasts/toaster.ts'
import type { ControlSample } from './control-sample.ts'

/**
 * One toaster per sample, so that the toasts of one do not turn up in the region of the other.
 */
const all = createToaster()
const stacked = createToaster()

export const TOASTS: Record<string, ControlSample> = {
  'control toasts': {
    height: 420,
    content: <ToastRegion toaster={all} maxVisible={5} expanded />,
    // Raises five toasts, as many as `maxVisible` lets through; a sixth would need a higher limit.
    play() {
      all.loading('Connecting to Calendar')
      all.info({
        title: 'Two accounts found',
        description: 'Jarn uses the one that you signed in with first.',
      })
      all.warning({ title: 'Mail is nearly full', action: { label: 'Open' } })
      all.error({
        title: 'The message was not sent',
        description: 'You are offline.',
        action: { label: 'Try again' },
      })
      all.success('Calendar is connected')
    },
  },
  'control toasts stacked': {
    height: 140,
    content: <ToastRegion toaster={stacked} />,
    play() {
      for (const text of ['Files moved', 'Link copied', 'Calendar is connected']) stacked.success(text)
    },
  },
}
