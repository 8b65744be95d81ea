import { createToaster } from '../../ui/kit/toasts/toaster.ts'

/** The toasts of the panel's pages, such as `dashToaster.success('Rule saved.')`. */
export const dashToaster = createToaster({ single: true })
