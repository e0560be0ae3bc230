export interface NotificationRequest {
  title: string;
  body: string;
  type?: 'message' | 'call' | 'friend';
  /** The room that a tap opens. */
  roomId?: string;
  avatarUrl?: string;
  id?: number;
}
