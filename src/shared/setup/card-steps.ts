/** The steps of the setup card. */
export const SETUP_STEPS = ['signin', 'name', 'privacy', 'perms'] as const
export type SetupStep = (typeof SETUP_STEPS)[number]
