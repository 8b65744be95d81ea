/*
 * Checks which service writes pass without a question under a standing grant, and how tool names
 * are sorted into effects. The first table changes one default grant and one default write per
 * row; the second calls the classifier directly.
 */
import { expect, it } from 'vitest'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { classifyStandingEffect, type ServiceWrite, standingApprovesWrite } from './standing-approval.ts'

/**
 * Without a destination, this grant covers any channel, but only while no outside content was
 * read.
 */
const grant = (changes: Partial<StandingGrant> = {}): StandingGrant => ({
  id: 'g',
  classId: 'g',
  effect: 'send',
  maxRung: 1,
  grantedAt: '2026-01-01',
  ...changes,
})
/**
 * A depth of 12 nests 13 objects, so the inspection gives up at level 9, past its limit of 8.
 */
const deep = (value: unknown, depth: number): JsonObject => ({
  part: depth > 0 ? deep(value, depth - 1) : value,
})

it.each<[string, Partial<StandingGrant>, Partial<ServiceWrite>, boolean]>([
  ['a message', {}, {}, true],
  ['a revoked grant', { revokedAt: '2026-02-01' }, {}, false],
  ['another effect', { effect: 'change' }, {}, false],
  ['the granted channel', { destination: '#General' }, {}, true],
  ['another channel', { destination: '#random' }, {}, false],
  [
    'the granted channel without its sign',
    { destination: '#general' },
    { args: { channel: 'General' } },
    true,
  ],
  [
    'a repository of the same name that somebody else owns',
    { destination: 'shop' },
    { args: { owner: 'mallory', repo: 'shop', text: 'Hello' } },
    false,
  ],
  ['outside content and any destination', {}, { untrustedContextSeen: true }, false],
  ['outside content and this destination', { destination: '#general' }, { untrustedContextSeen: true }, true],
  ['a secret', {}, { args: { text: `token ghp_${'a1B2'.repeat(9)}` } }, false],
  ['a deeply nested value', {}, { args: deep('x', 12) }, false],
  ['more values than are read', {}, { args: { items: Array(300).fill('x') } }, false],
])('decides by a standing approval about %s', (_name, granted, changes, approved) => {
  // `changes` replaces `args` whole. The secret, nested and 300-item rows thus have no channel,
  // and only the inspection can refuse them. For 300 items, the object and the array count too, so
  // the 250th item is value 252, over the limit of 251.
  const write = {
    service: 'chat',
    toolName: 'chat_send_message',
    untrustedContextSeen: false,
    args: { channel: '#general', text: 'Hello' },
    standingGrants: [grant(granted)],
    ...changes,
  }
  expect(standingApprovesWrite(write)).toBe(approved)
})

// Refusing words win over the others: "delete" beats "comment", and "refund" beats "create".
it.each([
  ['chat', 'chat_post_message', 'send'],
  ['site', 'site_publish_page', 'publish'],
  ['tracker', 'tracker_save_issue', 'change'],
  ['tracker', 'tracker_delete_comment', null],
  ['drive', 'drive_share_file', null],
  ['stripe', 'stripe_update_customer', null],
  ['shop', 'shop_create_refund', null],
  ['host', 'host_create_api_key', null],
  ['tracker', 'tracker_sprint', null],
])('classifies %s %s as %s', (service, tool, effect) => {
  expect(classifyStandingEffect(service, tool)).toBe(effect)
})
