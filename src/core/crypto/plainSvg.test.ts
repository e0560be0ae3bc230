/*
 * Feeds isPlainSvg drawings as text and checks its yes or no. The first table must pass, the
 * second must be refused, and the last test measures time alone. The drawings are built by small
 * helpers, so that a refused case differs from a plain picture in the one thing its title names. A
 * new rule in isPlainSvg therefore needs a row in the second table, and a loosened one a row in
 * the first.
 */
import { expect, test } from 'vitest';
import { isPlainSvg } from './plainSvg';

/**
 * The second argument replaces the default width and height and does not add to them, so a case
 * that passes a viewBox has no size on its root.
 */
const svg = (content: string, attributes = 'width="24" height="24"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`;
const rect = '<rect width="9" height="9"/>';

// These go through the less obvious permissions: a prolog before the root, a gradient that takes
// its stops from another by xlink:href, and `filter:none`, which passes because `none` is accepted
// before the property's name is looked up.
test.each([
  ['an icon', svg('<path d="M4 4h16v16H4z" fill="none" stroke="#f00" stroke-width="2"/>', 'viewBox="0 0 24 24"')],
  [
    'a drawing with a clip, a gradient and a caption',
    `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
     <!-- drawn by hand -->
     <!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd">
     ${svg(`<defs>
       <clipPath id="clip0"><rect width="24" height="24" fill="white"/></clipPath>
       <linearGradient id="a"><stop offset="0" stop-color="#f00"/><stop offset="1" style="stop-color:rgb(0, 0, 9)"/></linearGradient>
       <linearGradient id="b" xlink:href="#a" x1="0" x2="9"/>
     </defs>
     <g clip-path="url(#clip0)"><circle r="9" fill="url(#b)"/><text x="1">Привет &amp; <tspan>пока</tspan></text></g>`)}`,
  ],
  [
    'what drawing programs leave behind',
    svg(
      `<style type="text/css">.st0{fill:#FFFFFF;stroke:none;} .st1, .st2 { opacity:0.5 }</style>
       <sodipodi:namedview id="base" inkscape:zoom="0.35"/><metadata><rdf:RDF><cc:Work rdf:about=""/></rdf:RDF></metadata>
       <path class="st0" style="fill:#000;stroke-dasharray:none;filter:none;-inkscape-stroke:none" d="M0 0"/>`,
      'xmlns:svg="http://www.w3.org/2000/svg" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"',
    ),
  ],
])('%s is shown', (_, text) => expect(isPlainSvg(text)).toBe(true));

const clip = (inside: string, attributes = '') => `<clipPath id="a" ${attributes}>${inside}</clipPath>`;

// The oversized cases stay below the other limits, so each tests its own. 900 shapes in a clip and
// 900 uses make 1802 elements, under 3000, but the clip is about 25,000 characters long, and 900
// times that is far above the 1,048,576 allowed. Likewise 2000 groups break the limit of 500 and
// not the one for elements.
test.each([
  ['copies', svg(`<g id="a">${rect}</g><use href="#a"/>`)],
  ['copies under another prefix', svg('<s:use/>', 'xmlns:s="http://www.w3.org/2000/svg"')],
  ['copies that pose as remarks', svg('<rdf:use/>', 'xmlns:rdf="http://www.w3.org/2000/svg"')],
  ['entities', `<!DOCTYPE svg [<!ENTITY a "${rect}">]>${svg('&a;')}`],
  ['a filter', svg('<filter id="a"><feGaussianBlur stdDeviation="99"/></filter>')],
  ['a pattern', svg(`<pattern id="a">${rect}</pattern>`)],
  ['a mask', svg(`<mask id="a">${rect}</mask>`)],
  ['a marker', svg(`<marker id="a">${rect}</marker>`)],
  ['a page', svg('<foreignObject><p xmlns="http://www.w3.org/1999/xhtml"/></foreignObject>')],
  ['a page without its wrapper', svg('<style xmlns="http://www.w3.org/1999/xhtml">*{filter:blur(9px)}</style>')],
  ['a picture', svg('<image href="data:image/png;base64,AAAA"/>')],
  ['an animation', svg('<rect><animate attributeName="x" dur="1s"/></rect>')],
  ['a script', svg('<script>for(;;);</script>')],
  ['a handler', svg(rect, 'onload="for(;;);"')],
  ['an effect in a property', svg('<rect filter="blur(9px)"/>')],
  ['an effect in a style', svg('<rect style="fill:red;filter:blur(9px)"/>')],
  ['an effect after a remark', svg('<rect style="fill:red;/**/filter:blur(9px)"/>')],
  ['an effect in escaped letters', svg('<rect style="&#102;ilter:blur(9px)"/>')],
  ['an effect in a sheet', svg('<style>.a{filter:blur(9px)}</style>')],
  ['a sheet for everything', svg('<style>*{opacity:.9}</style>')],
  ['a moving sheet', svg('<style>@keyframes a{to{x:9px}}</style>')],
  ['a sheet in a section of its own', svg('<style><![CDATA[*{filter:blur(9px)}]]></style>')],
  ['a linked sheet', `<?xml-stylesheet href="a.css"?>${svg(rect)}`],
  ['another address', svg('<rect fill="url(https://tracker.invalid/#a)"/>')],
  ['a million dashes', svg('<path d="M0 0h9" stroke="red" stroke-dasharray="0.00001"/>')],
  ['a clip in a clip', svg(clip('<rect clip-path="url(#b)"/>'))],
  ['a clip that is clipped', svg(clip(rect, 'clip-path="url(#b)"'))],
  ['a large clip with many uses', svg(clip(rect.repeat(900)) + '<rect clip-path="url(#a)"/>'.repeat(900))],
  ['a huge size', svg(rect, 'width="1e9" height="99999"')],
  ['too many shapes', svg(rect.repeat(5000))],
  ['too many layers', svg('<g opacity=".9"/>'.repeat(2000))],
  ['deep nesting', svg('<g>'.repeat(99) + '</g>'.repeat(99))],
  ['an endless line', svg(`<path d="M0 0${'L9 9L0 1'.repeat(9000)}"/>`)],
  ['an endless text', svg(`<text>${'а, '.repeat(9000)}</text>`)],
  ['another encoding', `<?xml version="1.0" encoding="utf-7"?>${svg(rect)}`],
  ['an end that is missing', svg('<g>')],
  ['no drawing', 'text'],
  ['nothing', ''],
])('%s makes it a file to tap', (_, text) => expect(isPlainSvg(text)).toBe(false));

// With nothing behind the list, isPlainSheet stops at the text left after the last brace. With
// "{}" the 240,000 characters reach the CLASSES pattern, which is where backtracking would cost
// time.
test.each(['', '{}'])('an endless list of classes does not hold up the chat, with "%s" behind it', (end) => {
  const start = performance.now();
  isPlainSvg(svg(`<style>${'.a,'.repeat(80_000)}.a${end}</style>`));
  expect(performance.now() - start).toBeLessThan(1000);
});
