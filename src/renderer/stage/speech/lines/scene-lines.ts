/** The lines of the scenes around the demos. */
export const MEET_LINES = {
  'b2-what': "Hi! I'm Jarn. I do computer work for you.",
  'c2-intro':
    "I can move your mouse, click, and type, just like you do. You say what you need, and I'll take care of the rest.",
  'c5-notch': 'And this is where I live. Look up here whenever you need me.',
} as const

/**
 * The sign-in step says "b1-hello" only when it finds no session. Scripts name lines by id, so
 * renaming one means changing its callers as well.
 */
export const SETUP_LINES = {
  'b1-hello': "Hi, I'm Jarn. Sign in, and we can start.",
  'b3-hi': 'Nice to meet you! What should I call you?',
  'b3-hint': "I didn't catch a name. You can also type it.",
  'b5-privacy': "You're in control. I never send or buy anything without your okay.",
  'j0-intro': 'I need a few permissions before I can help.',
  'j1-mic': 'First the microphone, so that I can hear you.',
  'j3-ax': 'This one lets me click and type for you.',
  'j4-input': 'This one lets me notice when you hold my keys.',
  'j2-screen': 'And this one lets me see what you see.',
  'j5-settings': 'Find Jarn in the list, and switch it on.',
  'j6-restart': "Great. I'll restart once, and then we go on right here.",
  'j7-skip': 'No problem. You can allow it later.',
} as const

/**
 * The text holds {talk} as it stands; nothing in this object fills it in.
 */
export const KEYS_LINES = {
  'b6-ready': "You're all set.",
  'b3-keys': 'Now try it. Hold {talk}, say hello, and let go.',
  'b3-try': 'Almost. Keep holding {talk} while you speak.',
} as const

/**
 * At twelve words this is over the notch's default limit of nine, so notchCaption shortens it to
 * the first sentence.
 */
export const CHARACTER_LINES = {
  'c6-character': "Pick the Jarn that you like. I'll stay close to your pointer.",
} as const

/**
 * The card of this scene has the same question as its title, so change both together.
 */
export const USE_CASE_LINES = {
  'u1-use-case': 'What should I help you with the most?',
} as const

/**
 * The three sentences join to 54 characters, which fits one caption row of 56.
 */
export const PAYOFF_LINES = {
  'h1-home': "That's it! I'm right up here. What should we do first?",
} as const
