/*
 * Lists, by subject, the patterns of asks that call for no technical advice. How a pattern is
 * anchored decides how much of an ask it judges. Greetings and the opening of apps must fill the
 * whole line, so 'thanks!' matches but 'thanks, now fix the database' doesn't. Timers, reminders
 * and facts may stand anywhere, so 'remind me to fix the database' matches in spite of its
 * technical word. Gaps such as .{1,80} are bounded and don't cross a line break.
 */
import { phrase } from '../../../shared/util/phrase-pattern.ts'

/**
 * Whole or decimal, so in 'what is 12.5 x 4' the number is 12.5, followed by the operator and a
 * digit. A comma isn't part of a number.
 */
const NUMBER = phrase`\d+(?:\.\d+)?`
/**
 * Currencies, temperatures, lengths, weights and volumes share one list, and a conversion uses it
 * on both sides, as in '20 km to mi'. The pattern doesn't check that the two units are of the same
 * sort. Single letters such as c and m rely on the digit, the spaces and the 'to' or 'in' around
 * them to mean a unit.
 */
const UNIT = phrase`usd|eur|gbp|jpy|cad|aud|c|f|km|mi|lbs?|kg|oz|g|ft|cm|m|l|gal`

/** Everyday asks, for which nobody wants technical advice. They are matched against one line. */
export const MUNDANE_PATTERNS: Record<string, RegExp> = {
  social: phrase`
    ^(?:hi|hey|hello|yo|sup|howdy|good (?:morning|afternoon|evening|night)|morning|thanks|thank you|thx|cheers|bye|
    goodbye|see ya|ok|okay|cool|nice|got it|sounds good|awesome|great)[!.,? ]*$|
    ^(?:how are you|how's it going|what's up|who are you|what is your name|what's your favorite|
    tell me a (?:(?:bedtime|short|funny|scary) )?(?:joke|story|riddle|fun fact)|
    write (?:me )?a (?:poem|haiku|story|song|toast|bedtime))\b`,
  timing: phrase`
    \b(?:(?:set|start|cancel|stop|pause) (?:a )?(?:\d+[ -]?(?:sec|second|min|minute|hour|hr)s? )?
    (?:timer|alarm|pomodoro|stopwatch|countdown)|remind me|(?:set|add) a reminder|wake me up at)\b`,
  schedule: phrase`
    \b(?:(?:what(?:'s| is) (?:my next meeting|on my calendar)|(?:show|check) my calendar|am i free (?:at|on|today|tomorrow)|
    schedule a (?:call|meeting|lunch|dinner) with|cancel my meeting)\b|move my \d)`,
  conditions: phrase`
    \b(?:what(?:'s| is) the weather|weather (?:in|for|today|tomorrow|like)|will it rain|is it raining|
    temperature (?:in|outside)|forecast for|what time is it|current time in|what day is (?:it|today)|
    what(?:'s| is) today(?:'s)? date|how many days until)\b`,
  numbers: phrase`
    ^(?:what(?:'s| is) )?(?:${NUMBER}\s?(?:[-+*/^x×÷%]|plus|minus|times|divided by|percent of|of)\s?\d|
    square root of \d|pi squared\b)|\bconvert \d|
    \bhow many (?:ounces|cups|grams|kilograms|pounds|miles|kilometers|feet|inches|meters|liters|gallons|teaspoons|
    tablespoons|minutes|seconds|days|weeks) in\b|\d\s?${UNIT} (?:to|in) ${UNIT}\b`,
  device: phrase`
    \b(?:(?:play|pause|resume|skip|next|previous) (?:the )?(?:music|song|track|spotify|apple music|podcast|video)|
    (?:turn up|turn down|increase|decrease|lower|raise|set) (?:the )?(?:volume|brightness|sound))\b|
    ^(?:mute|unmute|turn (?:on|off) (?:wi-?fi|bluetooth|dark mode|do not disturb|dnd|night shift)|lock (?:my )?screen|
    take a screenshot|(?:copy|paste) (?:this|that)|clear clipboard|empty trash)\b`,
  opening: phrase`
    ^(?:open|launch|switch to|focus|close|quit|hide|minimize) (?:the )?(?:slack|chrome|safari|firefox|arc|spotify|mail|
    gmail|calendar|notes|finder|messages|discord|zoom|figma|notion|linear|terminal|vs\s?code|this tab|new tab|youtube|
    twitter|x\.com|reddit|netflix)(?: (?:app|window|tab))?[.!? ]*$|
    ^(?:go to|navigate to|visit) (?:https?:\/\/)?[a-z\d.-]+\.[a-z]{2,}(?:\/\S*)?$`,
  messaging: phrase`^(?:text|call|dm|message|email|send (?:an? )?(?:message|text|email|slack) to) [a-z]`,
  reference: phrase`
    \b(?:capital of|population of|who won the (?:world series|super bowl|world cup|nba|oscars|election)|
    who (?:is|was) the (?:president|prime minister|king|queen|inventor of)|how (?:tall|old) is|when was .{1,80} born|
    where is .{1,80} located|translate .{1,200} (?:to|into) (?:spanish|french|german|japanese|chinese|korean|italian|
    portuguese|english)|how do you (?:say|spell)|(?:synonym|antonym) for|
    definition of (?:ubiquitous|ephemeral|serendipity|pragmatic|ubiquity)|how long to (?:boil|bake|cook|roast)|
    recipe for|calories in|flights to|(?:stock|share) price of|(?:bitcoin|btc|eth) price)\b`,
}
