import { afterEach } from 'vitest';
import { bringHome } from './people';

/** A test that fails leaves its pages anywhere. The next one finds them at home, and tells only of its own failure. */
afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') for (const bringTownHome of bringHome) await bringTownHome();
});
