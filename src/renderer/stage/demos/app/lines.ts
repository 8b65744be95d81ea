/*
 * Holds the spoken lines of the app demo under the ids that its script uses.
 */
import { IS_WIN } from '../../../shared/platform-wording.ts'

/**
 * The wording for the platform is picked once, when the module loads; `as const` keeps the ids and
 * texts as literal types.
 */
export const APP_LINES = {
  'd2-ask': 'I can build apps with your coding agent. Hold {talk}, and say this:',
  'd2-build': 'I tell the agent exactly what you want.',
  'd2-write': 'It writes the code, and I watch over it.',
  'd2-runs': IS_WIN ? 'And here it runs, in your browser.' : 'And here it runs, in the simulator.',
  'd2-ship': IS_WIN
    ? 'Your app works. Next, we can put it on the web.'
    : 'Your app works. Next, we can put it on your iPhone.',
} as const
