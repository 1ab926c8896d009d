/** Above the newest entries: posts of the user that were not sent yet, with ways to try again and to give them up. */
export function WaitingPosts() {
  return null;
}
