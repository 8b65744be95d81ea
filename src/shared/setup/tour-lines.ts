/** What Jarn says at each control of the island. */
export const TOUR_LINES = {
  't-input': 'Click here to type, or hold {talk} and just ask.',
  't-live':
    'Here you see what I am working on, and how your coding agents are doing. On this tour, you see examples.',
  't-skills': 'Teach me how you like things done.',
  't-roadmap': "Here I show what's planned for your project.",
  't-workspaces': 'Save the apps and sites of a task, and open them all at once.',
  't-connections': 'Connect your mail, calendar, and other services.',
  't-history': 'Everything we did together is here.',
  't-profile': 'And here you change my voice, my looks, and what I may see.',
} as const

/** Said after the last control. */
export const TOUR_HANDOFF_LINE = "That's it! I'm right up here whenever you need me."
