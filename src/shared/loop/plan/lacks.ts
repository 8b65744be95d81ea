/** Why a plan leaves the ask unfinished: something was not found, nothing here can do it, or the user has to sign in. */
export const LACKS = ['facts', 'means', 'sign_in'] as const
export type Lacks = (typeof LACKS)[number]
