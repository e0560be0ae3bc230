import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { BoundedImage } from './BoundedImage';

test('a broken picture shows its alternative text', async () => {
  await render(<BoundedImage src="data:image/png;base64,AAAA" alt="Анна" />);
  await expect.element(page.getByAltText('Анна')).toHaveStyle({ opacity: '1' });
});
