export interface EnhanceOptions {
  style: 'detailed' | 'concise'
  includeUI: boolean
  includeSteps: boolean
  includeTech: boolean
}

/** A rough idea that is to become a precise prompt for a coding tool. */
export interface EnhancePromptRequest {
  idea: string
  options: EnhanceOptions
  /** The id of the coding tool or site that the prompt is for. */
  site?: string
  /** Sends a picture of the screen along. */
  includeScreen?: boolean
  /** What is known of the user's work. */
  memory?: string
  skills?: readonly { name: string; content: string }[]
}

/** The score says how precise the prompt looks, from 0 to 100. */
export type EnhancePromptResult =
  { success: true; text: string; score: number } | { success: false; error: string }
