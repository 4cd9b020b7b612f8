// Stored times are in China's time zone, wherever the servers run. Import this file first: other files read the clock
// while they load.
process.env.TZ = 'Asia/Shanghai';
