/*
 * Runs administrationOf on a started session in a quiet place, where each test sets the server's
 * answer for one path. The cases cover answers that carry less than a full record.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createSession } from '../../core/session/assembly/createSession';
import { compact } from '../../core/session/layoutPolicy';
import type { Session } from '../../core/session/session';
import { createQuietPlace } from '../../core/session/testing/quietPlace';
import { anna } from '../../core/session/testing/testRecords';
import { administrationOf } from './administration';

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;

beforeEach(async () => {
  place = await createQuietPlace(anna);
  session = createSession(place.environment, compact);
  // The methods under test need the own id, so the session has to be started before them.
  await session.start();
});
afterEach(() => session.dispose());

it('an accepted code changes the own record at once', async () => {
  // The answer has two fields, yet all of anna's are expected afterwards: it is merged into the
  // own record, not put in its place.
  place.answers.set('/api/dev/activate', () => ({ user: { id: anna.id, isDev: true } }));
  await administrationOf(session).activateDev('code');
  expect(session.store.getState().user).toEqual({ ...anna, isDev: true });
});

it('an answer without the user grants no role', async () => {
  // A reply without a user changes no record, and activateDev turns that into a Failure.
  place.answers.set('/api/dev/activate', () => ({ ok: true }));
  await expect(administrationOf(session).activateDev('code')).rejects.toThrow('Ошибка сервера');
});

it('accounts are complete where the server leaves fields out', async () => {
  place.answers.set('/api/dev/users', () => ({ users: [{ id: 'vera', username: 'vera', profileStyle: null }] }));
  // The missing displayName falls back to the username, and the null style becomes an empty
  // object.
  const complete = { id: 'vera', displayName: 'vera', avatarUrl: '', profileStyle: {}, profileMedia: [] };
  expect(await administrationOf(session).getDevUsers()).toMatchObject([complete]);
});
