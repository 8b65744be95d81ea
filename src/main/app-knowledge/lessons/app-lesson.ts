import { z } from 'zod'
import { isAppVersion } from '../../../shared/atlas/validate/rules.ts'
import { OUTCOME_KINDS, OUTCOME_ROUTES } from '../../desktop/apps/action-outcomes.ts'
import { type AppIdentity, parseAppIdentity } from '../../desktop/apps/app-identity.ts'

export const LESSON_COUNT_MAX = 999
export const LESSON_LABEL_MAX = 80

/** The roles of controls, in the words in which a model reads them. */
export const CONTROL_ROLES = {
  button: 'button',
  link: 'link',
  checkbox: 'check box',
  radiobutton: 'radio button',
  popupbutton: 'pop-up button',
  menubutton: 'menu button',
  menuitem: 'menu item',
  menubaritem: 'menu',
  tab: 'tab',
  combobox: 'combo box',
  slider: 'slider',
  textfield: 'text field',
  textarea: 'text area',
  searchfield: 'search field',
  row: 'row',
  cell: 'cell',
  image: 'image',
  statictext: 'text',
} as const

/** The errors that say something about the application. All others become "other". */
export const LESSON_ERRORS = [
  'no-effect',
  'failed',
  'nothing-there',
  'not-found',
  'element-not-found',
  'target-gone',
  'target-mismatch',
  'focus-lost',
  'not-settable',
  'not-written',
  'text-not-applied',
  'text-not-found',
  'no-text-field',
  'paste-failed',
  'key-failed',
  'other',
] as const

const AppLesson = z
  .strictObject({
    app: z.unknown().transform((raw, context): AppIdentity => {
      const app = parseAppIdentity(raw)
      if (app) return app
      context.addIssue('not an application')
      return z.NEVER
    }),
    /** Empty when it was not known. */
    appVersion: z
      .string()
      .trim()
      .refine((version) => !version || isAppVersion(version)),
    kind: z.enum(['failed', 'worked']),
    actionKind: z.enum([...OUTCOME_KINDS, 'other']),
    route: z.enum(OUTCOME_ROUTES),
    /** When the action was last seen, in milliseconds. */
    at: z.number().min(0),
    /** How often the same was seen. */
    count: z.int().min(1).max(LESSON_COUNT_MAX),
    controlRole: z.enum(Object.values(CONTROL_ROLES)).optional(),
    label: z.string().min(1).max(LESSON_LABEL_MAX).optional(),
    error: z.enum(LESSON_ERRORS).optional(),
  })
  .refine(({ kind, error }) => kind === 'failed' || error === undefined)

/** What an action in an application showed: it failed, or it worked after another way had failed. */
export type AppLesson = z.output<typeof AppLesson>

export const parseAppLesson = (raw: unknown): AppLesson | null => AppLesson.safeParse(raw).data ?? null
