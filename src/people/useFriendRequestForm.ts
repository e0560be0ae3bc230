import { readUsername } from './findPeople';
import type { FriendActions } from './useFriendActions';

/** Asks whoever is named in a field. The next name can be typed and sent while the first request is on its way. */
export function useFriendRequestForm(
  { sendFriendRequest, isRequesting }: FriendActions,
  username: string,
  setUsername: (change: (latest: string) => string) => void,
) {
  const target = { targetUsername: readUsername(username) };
  const canSubmit = target.targetUsername !== '' && !isRequesting(target);

  const submit = async () => {
    if (!canSubmit || !(await sendFriendRequest(target))) return;
    setUsername((latest) => (readUsername(latest) === target.targetUsername ? '' : latest));
  };
  return { canSubmit, submit };
}
