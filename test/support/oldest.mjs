// `npm test` also runs these roads with the oldest browser that the client accepts. Each is named by its file and the
// beginning of its title.
export const chosen = {
  'start/start': ['the launch window is shown'],
  'home/signIn': ['signs in by a code'],
  'live/lecture': ['a live class connects'],
  'live/probe': ['course-ware in a class gets'],
  'lessons/kept': ['lessons of each kind are kept'],
};
