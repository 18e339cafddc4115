// The roads that run with the Windows client in every run of all tests, by the beginning of their titles. Together they
// pass each place where the client asks which system it is on.
export const chosen = {
  'start/start': ['a later start hands its address'],
  'host/process': ['a client whose browser is killed'],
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
