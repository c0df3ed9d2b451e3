import { expect, test } from 'vitest'
import { extractDocxText } from './extractDocxText'

test.each([
  ['<w:p><w:r><w:t>one</w:t><w:tab/><w:t>two</w:t></w:r></w:p><W:P>three</W:P>', 'one\ttwo\nthree'],
  ['<w:p>a<w:br w:type="page"/>b<w:br/>c</w:p>', 'ab\nc'],
  ['<w:p>a</w:p><w:p/></w:p></w:p></w:p><w:p> b </w:p>', 'a\n\n b'],
  ['&amp;lt; &#65;&#x42; &#x110000; &copy;', '&lt; AB \ufffd &copy;'],
])('the words in %s', (xml, text) => {
  expect(extractDocxText(xml)).toBe(text)
})
