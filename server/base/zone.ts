// Written times mean China's, wherever the servers run. This comes before all that looks at a clock.
process.env.TZ = 'Asia/Shanghai';
