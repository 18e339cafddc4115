// Stands for `node:http` in the client. Whoever imports that module also gets everything that it would load on demand,
// among them a second HTTP client, which takes longer than all that the browser's start needs. `require` leaves it out.
module.exports = require('http');
