/*
 * Pins which offers need care and which word decides it. Many rows are near pairs in which the
 * same verb is risky with one object and harmless with another: "Push my changes to main"
 * publishes, "push the box aside" does not.
 */
import { expect, test } from 'vitest'
import { classifyOfferRisk, codingAgentRecipient } from './offer-risk.ts'

// The earliest hit decides, so "deleting duplicates, then send a report" is destructive, while the
// reverse order is a send. "Send $50 to Ana" hits twice at position 0, as a payment and as a send;
// the sort is stable and the payment is listed first, so the word is "checkout". A reminder's
// clause is cut out before matching, but what follows it still counts. Sending to a coding agent
// is safe only as the sole hit.
test.each([
  ['Summarise the emails I got today', 'safe', ''],
  ['Draft an email to Ana', 'safe', ''],
  ['Go to order history and open the last message', 'safe', ''],
  ['Find the files that were deleted', 'safe', ''],
  ['Order more printer paper', 'money', 'order'],
  ['Put it in the cart, then proceed to checkout', 'money', 'checkout'],
  ['Send $50 to Ana', 'money', 'checkout'],
  ['Write the summary and email it to the team', 'send', 'email'],
  ['I’ll reply to Ana', 'send', 'reply'],
  ['Fix the typo and deploy the site', 'publish', 'deploy'],
  ['Merge the pull request', 'publish', 'merge'],
  ['Push my changes to main', 'publish', 'push'],
  ['Merge the two tables and push the box aside', 'safe', ''],
  ['Sign the contract', 'send', 'sign'],
  ['Sign in and open the document', 'safe', ''],
  ['Commit it and git push', 'publish', 'push'],
  ['Commit and push the fix', 'publish', 'push'],
  ['Pay attention to the tests', 'safe', ''],
  ['Decline the meeting with Ben', 'send', 'decline'],
  ['Venmo Ana $20', 'money', 'checkout'],
  ['Format the USB drive', 'destructive', 'format'],
  ['Format the document and drop it into the folder', 'safe', ''],
  ['Remind me to pay the rent and the insurance', 'safe', ''],
  ['Remind me to call Ben, and send him the file', 'send', 'send'],
  ['Set a reminder to pay the rent', 'safe', ''],
  ['Set me a reminder to cancel the trial', 'safe', ''],
  ['Schedule a monthly reminder to pay the rent', 'safe', ''],
  ['Send me a reminder to pay the rent', 'safe', ''],
  ['Send Ben a reminder to pay the rent', 'send', 'send'],
  ['Throw a reminder away', 'destructive', 'throw'],
  ['Move the old drafts to the trash', 'destructive', 'trash'],
  ['Trash the old drafts', 'destructive', 'trash'],
  ['Get rid of the old backups', 'destructive', 'get rid of'],
  ['Throw the old screenshots away', 'destructive', 'throw'],
  ['Throw all of my old photos and videos away', 'destructive', 'throw'],
  ['Open the trash folder', 'safe', ''],
  ['Throw an error and print out the stack', 'safe', ''],
  ['Please empty the recycle bin', 'destructive', 'empty'],
  ['Tidy up by deleting duplicates, then send a report', 'destructive', 'deleting'],
  ['Send a report, then delete the drafts', 'send', 'send'],
  ['Send this task to Claude Code', 'safe', ''],
  ['Send the log and the trace to Codex', 'safe', ''],
  ['Message Claude: the tests in the repo fail', 'safe', ''],
  ['Message Claude that dinner is at eight', 'send', 'message'],
  ['Send the bug to Codex and delete the branch', 'send', 'send'],
  ['Email Bob the results and tell codex to fix the bug', 'send', 'email'],
  ['Send the bug to Codex and send Bob the invoice', 'send', 'send'],
])('classifies the risk of an offer: %s', (text, risk, word) => {
  expect(classifyOfferRisk(text)).toEqual({ risk, word })
})

// "Claude" alone may be a person, so it needs a coding word such as "bug" in the text, while
// "Claude Code" and "Codex" do not. The result is the first word in lower case, whatever the
// spacing.
test.each([
  ['ask Claude  Code to fix it', 'claude'],
  ['give this to the Codex CLI', 'codex'],
  ['tell Claude I am late', ''],
  ['tell Claude about the bug', 'claude'],
])('distinguishes a coding agent from a person: %s', (text, agent) => {
  expect(codingAgentRecipient(text)).toBe(agent)
})
