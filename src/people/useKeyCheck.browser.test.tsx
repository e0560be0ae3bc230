/*
 * Drives the key check with a mocked trust store whose answers the test releases by hand, which
 * lets it look at the output before and after each one.
 */
import { StrictMode } from 'react';
import { expect, it, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { OwnUser } from '../../protocol/records';
import type { TrustVerdict } from '../core/crypto/trust';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { useKeyCheck } from './useKeyCheck';

/**
 * `vi.mock` is moved above the imports, so the function its factory uses has to be hoisted too.
 */
const { verifyOrTrustPeerKey } = vi.hoisted(() => ({ verifyOrTrustPeerKey: vi.fn() }));
vi.mock('../core/crypto/trust', () => ({ createTrustStore: () => ({ verifyOrTrustPeerKey }) }));

function Check({ peerKey }: { peerKey: string }) {
  const check = useKeyCheck('boris', peerKey);
  return <output>{check ? `${check.status} ${check.safetyNumber}` : 'nothing'}</output>;
}

it('asks the trust store once for a key, and never shows the verdict of an earlier key', async () => {
  const answers: ((verdict: TrustVerdict) => void)[] = [];
  verifyOrTrustPeerKey.mockImplementation(() => new Promise<TrustVerdict>((resolve) => answers.push(resolve)));
  // Without an own key the hook would skip the check. The safety number is the peer key itself, so
  // the output tells which key a verdict belongs to.
  const session = standInSession(
    { user: { encryptedPrivateKey: 'own' } as OwnUser },
    { safetyNumber: async (peerKey) => peerKey },
  );
  const draw = (peerKey: string) => (
    <StrictMode>
      <SessionProvider session={session}>
        <Check peerKey={peerKey} />
      </SessionProvider>
    </StrictMode>
  );

  const screen = await render(draw('first'));
  const shown = screen.getByRole('status');
  // Strict mode runs the effect twice, but the hook keeps its request in a ref and reuses it for
  // the same keys.
  expect(verifyOrTrustPeerKey).toHaveBeenCalledTimes(1);
  answers[0]?.({ status: 'new', fingerprint: 'a' });
  await expect.element(shown).toHaveTextContent('new first');

  await screen.rerender(draw('second'));
  // The verdict on 'first' is still in state, but its keys no longer match the current ones.
  await expect.element(shown).toHaveTextContent('nothing');
  answers[1]?.({ status: 'changed', fingerprint: 'b', previousFingerprint: 'a' });
  await expect.element(shown).toHaveTextContent('changed second');
});
