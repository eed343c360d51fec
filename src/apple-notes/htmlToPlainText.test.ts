/*
 * Runs small pieces of note HTML through the conversion and compares the text exactly, line breaks
 * included.
 */
import { expect, test } from 'vitest'
import { htmlToPlainText } from './htmlToPlainText.ts'

// The row with &amp;lt; expects &lt; and not a bare bracket: what one replacement yields isn't
// decoded again.
test.each([
  ['<div>One</div><div><br></div><div>Two</div>', 'One\n\nTwo'],
  ['<div>One</div>\n<div>Two</div>\n', 'One\nTwo'],
  ['<div>One</div><div><br></div><div><BR /></div><div><br></div><p>Two</p>', 'One\n\nTwo'],
  ['<h1>Song</h1><ul><li>one  </li><li>two</li></ul>', 'Song\none\ntwo'],
  ['<b>Rock &amp; roll</b>, &quot;baby&quot; &lt;3', 'Rock & roll, "baby" <3'],
  ['&amp;lt; &AMP;amp; &eacute;', '&lt; &amp; &eacute;'],
  [' \n ', ''],
])('the words of %j', (html, text) => {
  expect(htmlToPlainText(html)).toBe(text)
})
