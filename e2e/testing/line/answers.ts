import type { EventsFromClient, EventsToClient } from '../../../protocol/events';

/** By method and path; `*` stands for any text. */
type RequestName = `${'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'} /${string}`;
/** An event to the client, or one from it whose acknowledgement is meant. */
type EventName = keyof EventsToClient | keyof EventsFromClient;

/**
 * "no answer": the server has done its part, and the connection breaks in place of the answer. Otherwise the request
 * never reaches it, and somebody on the way answers: with a status, or with a web page as a Wi-Fi login does.
 */
export type Failure = 'no answer' | 'web page' | { status: number; error?: string };

export interface HeldAnswer {
  /** Resolves once the server has given the answer. */
  given: Promise<void>;
  release(): void;
}

interface AnswerRule {
  isFor(name: string): boolean;
  failure?: Failure;
  /** To be called with the answer there, which goes on when the promise resolves. */
  hold?(): Promise<void>;
}

export interface AnswerRules {
  /** Holds the next such answer back until it is released. */
  hold(name: RequestName | EventName): HeldAnswer;
  /** Lets the next such request fail. */
  fail(name: RequestName, failure: Failure): void;
  fail(name: EventName, failure: 'no answer'): void;
  /** Drops what was asked for and hasn't happened. */
  forget(): void;
  /** The rule for this answer. Each serves once. */
  take(name: string): AnswerRule | undefined;
}

/** What a test wants to happen to single answers. */
export function createAnswerRules(): AnswerRules {
  const rules: AnswerRule[] = [];
  return {
    hold(name) {
      const [given, released] = [createSignal(), createSignal()];
      const hold = () => {
        given.raise();
        return released.raised;
      };
      rules.push({ isFor: matcherOf(name), hold });
      return { given: given.raised, release: released.raise };
    },
    fail: (name: string, failure: Failure) => void rules.push({ isFor: matcherOf(name), failure }),
    forget: () => void rules.splice(0),
    take(name) {
      const index = rules.findIndex((rule) => rule.isFor(name));
      return index < 0 ? undefined : rules.splice(index, 1)[0];
    },
  };
}

/** The query counts only where the test names one. */
function matcherOf(name: string): (candidate: string) => boolean {
  const pattern = name.replace(/[.?+^$()|[\]\\]/g, '\\$&').replaceAll('*', '.*');
  const whole = new RegExp(`^${pattern}${name.includes('?') ? '' : '(\\?.*)?'}$`);
  return (candidate) => whole.test(candidate);
}

function createSignal() {
  let raise = () => {};
  const raised = new Promise<void>((resolve) => {
    raise = resolve;
  });
  return { raise: () => raise(), raised };
}
