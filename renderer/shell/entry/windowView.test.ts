import { expect, test } from 'vitest'
import { readWindowView } from './windowView'

test.each([
  ['', { name: 'main' }],
  ['view=settings', { name: 'settings', initialTab: undefined }],
  ['view=settings&tab=', { name: 'settings', initialTab: '' }],
  ['view=preview&projectId=p&elementId=e', { name: 'preview', projectId: 'p', initialElementId: 'e' }],
  ['view=preview&projectId=p&elementId=', { name: 'main' }],
  ['view=image-editor&projectId=p&assetId=a', { name: 'image-editor', projectId: 'p', assetId: 'a' }],
  ['view=image-editor&projectId=p', { name: 'main' }],
  ['view=canvas-test&projectId=p', { name: 'canvas-test', projectId: 'p' }],
])('the address "?%s" opens its view', (query, view) => {
  expect(readWindowView(new URLSearchParams(query))).toEqual(view)
})
