/*
 * Measures a rendered row in a real browser, because cutting text depends on layout and style
 * sheets. The username repeats four letters twelve times, far too long for a box of 260 pixels.
 */
import '../widgets/look/scale.css';
import '../widgets/look/ground.css';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { PersonRow } from './PersonRow';

it('a long username is cut, and what follows it is not', async () => {
  await render(
    <SessionProvider session={standInSession()}>
      <div style={{ width: 260 }}>
        <PersonRow avatar={{}} name="Вера" about={`@${'vera'.repeat(12)}`} status={<b>В сети</b>} />
      </div>
    </SessionProvider>,
  );
  const status = page.getByText('В сети', { exact: true }).element().getBoundingClientRect();
  const row = page.getByRole('button').element().getBoundingClientRect();
  // The width shows that the status was not squeezed, the right edge that it was not pushed out of
  // the button.
  expect(status.width).toBeGreaterThan(30);
  expect(status.right).toBeLessThanOrEqual(row.right);
});
