/*
 * Shows the poll bubble and the dialog for a new poll in the gallery, with data made up on the
 * spot. The poll helper builds a record through freshPoll, and Message keeps it in local state, so
 * that voting and closing change what is shown without a server. NewPoll puts the dialog over a
 * pretended send that can be made to fail.
 */
import { useState } from 'react';
import type { PollData } from '../../../../protocol/records';
import { Failure } from '../../../core/failure';
import { wait } from '../../../core/tools/wait';
import { Bubble } from '../../gallery/Bubble';
import { showStates } from '../../gallery/states';
import { Button } from '../../kit/Button';
import { CreatePollModal } from './CreatePollModal';
import { freshPoll } from './newPoll';
import { PollBubble } from './PollBubble';
import { viewPoll } from './pollView';

/**
 * Votes are matched to the texts by place, and a missing count becomes 0. A first count above zero
 * also makes the first option the user's own: [3, 2, 1] gives a total of 6 with a vote of mine,
 * [0, 2, 1] a total of 3 without one. The change is spread last, so it can replace even the
 * options.
 */
function poll(votes: number[], change: Partial<PollData> = {}): PollData {
  const texts = [
    'Остров Койонсаари',
    'Песчаная бухта',
    'Там, куда дойдём до темноты, лишь бы было где поставить две палатки',
  ];
  const asked = { question: 'Где ночуем в первую ночь?', isAnonymous: false, isMultiple: false };
  const fresh = freshPoll({ ...asked, options: texts.map((text, index) => ({ id: String(index), text })) });
  const options = fresh.options.map((option, index) => ({
    ...option,
    votesCount: votes[index] ?? 0,
    votedByMe: index === 0 && !!votes[0],
  }));
  return { ...fresh, options, totalVotes: votes.reduce((sum, count) => sum + count, 0), ...change };
}

function Message({ initial, isOutgoing = false }: { initial: PollData; isOutgoing?: boolean }) {
  const [shown, setShown] = useState(initial);
  const vote = async (_: string, optionId: string) => {
    await wait(400);
    // Starts from the view because there votesCount and votedByMe are filled in for each option.
    // With [3, 2, 1] and the first option mine, pressing the second gives [2, 3, 1]; pressing the
    // first again takes the vote back and gives [2, 2, 1].
    const options = viewPoll(shown, 'me').options.map((option) => {
      const votedByMe = option.id === optionId && !option.votedByMe;
      return { ...option, votedByMe, votesCount: option.votesCount + Number(votedByMe) - Number(option.votedByMe) };
    });
    setShown({ ...shown, options, totalVotes: options.reduce((sum, option) => sum + option.votesCount, 0) });
  };
  return (
    <Bubble isOwn={isOutgoing}>
      <PollBubble
        poll={shown}
        messageId="1"
        currentUserId="me"
        isOutgoing={isOutgoing}
        onVote={vote}
        canClose={isOutgoing}
        onClose={() => setShown({ ...shown, closed: true })}
        canDelete={isOutgoing}
        onDelete={() => undefined}
      />
    </Bubble>
  );
}

function NewPoll({ fails = false }) {
  const [isOpen, setOpen] = useState(false);
  const send = async () => {
    await wait(800);
    if (fails) throw new Failure('Нет подключения к серверу');
  };
  return (
    <>
      <Button onClick={() => setOpen(true)}>Открыть</Button>
      {isOpen && <CreatePollModal onClose={() => setOpen(false)} onSubmit={send} />}
    </>
  );
}

export default showStates('Опрос', {
  'До голоса': () => <Message initial={poll([0, 2, 1])} />,
  'После голоса': () => <Message initial={poll([3, 2, 1])} />,
  Свой: () => <Message initial={poll([3, 2, 1], { isAnonymous: true, isMultiple: true })} isOutgoing />,
  Закрыт: () => <Message initial={poll([0, 0, 0], { closed: true })} />,
  'Без вариантов': () => <Message initial={poll([], { options: [], question: '' })} />,
  Новый: NewPoll,
  'Новый без связи': () => <NewPoll fails />,
});
