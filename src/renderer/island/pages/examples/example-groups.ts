/**
 * Plain data for the examples page, shown in the order written here. Because the label is also
 * what gets submitted, rewording an example changes what it runs.
 */
interface Example {
  emoji: string
  /** The text on the button, and the ask that it starts. */
  ask: string
}

/**
 * Titles and asks serve as React keys, and the page finds the clicked example by its ask alone, so
 * no two examples may share one.
 */
export const EXAMPLE_GROUPS: { title: string; tasks: Example[] }[] = [
  {
    title: 'Every day',
    tasks: [
      { emoji: '⏲️', ask: 'Set a timer for 10 minutes' },
      { emoji: '🌦️', ask: 'What’s the weather like tomorrow?' },
      { emoji: '📅', ask: 'What’s next in my calendar?' },
      { emoji: '🎵', ask: 'Pause the music' },
    ],
  },
  {
    title: 'On your screen',
    tasks: [
      { emoji: '👀', ask: 'Explain what’s on my screen' },
      { emoji: '📝', ask: 'Open Notes and write a packing list for a weekend away' },
      { emoji: '🧭', ask: 'Give me a tour of this app' },
    ],
  },
  {
    title: 'Files and facts',
    tasks: [
      { emoji: '📄', ask: 'Find the newest PDF in my downloads' },
      { emoji: '💾', ask: 'How much free disk space do I have?' },
      { emoji: '🥞', ask: 'Find a simple recipe for pancakes' },
      { emoji: '🧠', ask: 'What do you remember about me?' },
    ],
  },
]
