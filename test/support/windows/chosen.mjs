// `npm test` also runs these roads with the Windows client. Each is named by its file and the beginning of its title.
// Together they reach every place where the client behaves differently on Windows.
export const chosen = {
  'start/start': ['a later start hands its address'],
  'start/package': ['a pupil opens the Windows client'],
  'host/process': ['a client whose browser crashes'],
  'home/signIn': ['signs in by a code'],
  'live/lecture': ['a live class connects'],
  'lessons/interrupted': ['a lesson that is paused, and then killed'],
  'files/fileManager': ['the home page reaches files, folders and lessons'],
  'pageApi/requests': ['EV2Explorer', 'EV2ExecuteMethod', 'PCTrySpawn'],
  'requests/secrets': ['what only the school may know', 'the next start sends the logs'],
  'monitor/tools': ['a tester turns the crash viewer on'],
  'upgrade/upgrade': ['a forced upgrade opens nothing'],
  'room/closing': ['when the client quits'],
};
