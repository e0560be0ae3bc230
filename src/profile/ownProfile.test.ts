/*
 * Checks that an answer which arrives after newer events does not overwrite what those events have
 * put into the store.
 */
import { expect, it, onTestFinished } from 'vitest';
import { createSession } from '../core/session/assembly/createSession';
import { compact } from '../core/session/layoutPolicy';
import { createQuietPlace } from '../core/session/testing/quietPlace';
import { anna } from '../core/session/testing/testRecords';
import { type OwnProfile, ownProfileOf } from './ownProfile';

it.each<[string, (profile: OwnProfile) => Promise<unknown>]>([
  ['profile', (profile) => profile.updateProfile({ statusText: 'Дома' })],
  ['gallery', (profile) => profile.uploadGalleryMedia(new Blob())],
])('the late answer to a change of the %s sets nothing back', async (part, change) => {
  const place = await createQuietPlace(anna);
  const session = createSession(place.environment, compact);
  onTestFinished(session.dispose);
  await session.start();
  // Stands for the state right after the change; `later` holds a newer text, a second picture and
  // a banner, so falling back to the older record would show.
  const answered = { ...anna, statusText: 'Дома', profileMedia: ['a'] };
  const later = { ...anna, statusText: 'В пути', profileMedia: ['a', 'b'], bannerUrl: 'new' };
  // Both events are delivered while the request is still pending, and only then does it return the
  // older record.
  place.answers.set(`/api/users/anna/${part}`, async () => {
    await place.settle();
    place.receive('user:updated', answered);
    place.receive('user:updated', later);
    await place.settle();
    return { user: answered };
  });
  await change(ownProfileOf(session));
  expect(session.store.getState().user).toEqual(later);
});
