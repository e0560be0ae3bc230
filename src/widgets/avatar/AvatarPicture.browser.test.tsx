import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../session/SessionProvider';
import { standInSession } from '../testing/standInSession';
import { AvatarPicture } from './AvatarPicture';

test('the picture of a group shows, though an earlier version has sent it in its whole size', async () => {
  const picture = new OffscreenCanvas(3840, 2160);
  picture.getContext('2d')?.fillRect(0, 0, 3840, 2160);
  const url = URL.createObjectURL(await picture.convertToBlob());
  await render(
    <SessionProvider session={standInSession()}>
      <AvatarPicture url={url} name="Поход" fallback="ПО" />
    </SessionProvider>,
  );
  await expect.poll(() => document.querySelector('canvas')?.getAttribute('aria-label')).toBe('Поход');
});

test('a picture that a lost connection has broken loads again with the next one', async () => {
  const onError = vi.fn();
  document.addEventListener('error', onError, true);
  onTestFinished(() => document.removeEventListener('error', onError, true));
  const { store } = standInSession({ connected: true });
  await render(
    <SessionProvider session={standInSession({}, { store })}>
      <AvatarPicture url="data:image/png,broken" name="Анна" fallback="АН" />
    </SessionProvider>,
  );
  await expect.poll(() => onError).toHaveBeenCalledOnce();
  const reconnect = () => {
    store.setState({ connected: false });
    store.setState({ connected: true });
    return onError.mock.calls.length;
  };
  await expect.poll(reconnect).toBeGreaterThan(1);
});
